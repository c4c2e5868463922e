// Faces that a frame cuts off. The frame grows by its own mirror image until it holds them whole: so what is seen of
// them is retouched like everybody else, and no feature has to know that a part is missing. Only of faces that are
// hardly seen nobody can tell how they go on: their points are held to the frame.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

class FrameMargins {
 public:
  FrameMargins() = default;
  FrameMargins(int frameWidth, int frameHeight, Faces faces);

  int frameWidth() const { return width_; }
  int frameHeight() const { return height_; }
  int wideWidth() const { return width_ + left_ + right_; }
  int wideHeight() const { return height_ + top_ + bottom_; }
  bool any() const { return left_ + top_ + right_ + bottom_ > 0; }
  // Where the frame lies inside of its margins.
  Pixel corner() const { return {left_, top_}; }
  Pixel farMargin() const { return {right_, bottom_}; }
  VImage frameIn(const VImage& wide) const;
  Face placed(const Face& face) const;

  // An image of even sides as NV21, with its margins; without any, it is only converted.
  Status widen(void* pool, const VImage& frame, OwnedImage& wide) const;
  // A mask of the frame, of any size.
  Status widen(void* pool, OwnedBlock& mask) const;

 private:
  bool isHardlySeen(const Face& face) const;
  Face moved(Face face) const;

  int width_ = 0, height_ = 0;                       // of the frame
  int left_ = 0, top_ = 0, right_ = 0, bottom_ = 0;  // even, so that chroma fits
};

}  // namespace kelo
