// Where the people of a photo are, as finely as anybody knows.
#pragma once

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

class People {
 public:
  // The mask is 0 on people and covers the photo; the matte is 255 on them and covers the box. Either may lack pixels.
  People(const VImage& mask, const VImage& matte, const VRECT& matteBox, int width, int height);

  // Their share of each pixel of a row of the photo.
  void row(int y, std::vector<float>& shares) const;
  // At half the photo's size.
  Field halved(Threads threads) const;
  // From the mask alone, at any size.
  Field coarse(int width, int height) const;

 private:
  int width_, height_;
  Field mask_;
  ConstPlane matte_;
  VRECT box_;
};

}  // namespace kelo::bokeh
