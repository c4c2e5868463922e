// Reads a mask at the pixels of an image of another size.
#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/base/plane.h"

namespace kelo {

// The nearest mask sample along one axis, the first ones of mask and image on each other, in 15-bit fixed point. A
// position outside the image has the sample on the mask's edge.
class MaskAxis {
 public:
  // Both sizes are at least 1.
  MaskAxis(int maskSize, int imageSize) : last_(maskSize - 1), step_((int64_t{maskSize} << 15) / imageSize) {}

  int operator()(int position) const { return static_cast<int>(std::clamp<int64_t>(position * step_ >> 15, 0, last_)); }

 private:
  int64_t last_, step_;
};

class MaskSampler {
 public:
  // The mask covers an image of the given size.
  MaskSampler(const VBLK& mask, int imageWidth, int imageHeight)
      : mask_(plane(mask)), columns_(mask.i32Width, imageWidth), rows_(mask.i32Height, imageHeight) {}

  // A row of the mask, and the place in it, for a row and a column of the image.
  const uint8_t* row(int y) const { return mask_.row(rows_(y)); }
  int column(int x) const { return columns_(x); }
  uint8_t at(int x, int y) const { return row(y)[column(x)]; }

 private:
  ConstPlane mask_;
  MaskAxis columns_, rows_;
};

}  // namespace kelo
