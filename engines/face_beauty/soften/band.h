#pragma once

#include "engines/face_beauty/soften/band_pyramid.h"
#include "engines/face_beauty/soften/color/soften_colors.h"

namespace kelo {

// A part of a frame on its way through the soften. Parts are worked on side by side, each with a margin of what lies
// around it.
class SoftenBand {
 public:
  // Reads the image, the frame's or one of its size, which must stay as it is until all bands have done so.
  Status soften(const SoftenFrame& frame, const VImage& image, const SoftenColors& colors, const VRECT& rect);
  // Puts the result into the frame.
  void write(const VImage& image) const;

 private:
  bool hasChroma_ = false;
  BandPyramid luma_, u_, v_;
};

}  // namespace kelo
