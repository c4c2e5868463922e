// Rows of a warped plane: each destination pixel pulls a bilinear sample from where an affine map takes it.
#pragma once

#include <cstdint>

#include "imagelib/base/plane.h"

namespace kelo {

// From a destination pixel to its place in the source.
struct AffineMap {
  double xx, xy, x0;
  double yx, yy, y0;

  double sourceX(double x, double y) const { return xx * x + xy * y + x0; }
  double sourceY(double x, double y) const { return yx * x + yy * y + y0; }
  // Between the chroma planes of 4:2:0 images.
  AffineMap halved() const { return {xx, xy, x0 / 2, yx, yy, y0 / 2}; }
};

// Fills pixels first to last, both included, of row y. The last row and column of the source aren't interpolated; a
// pixel whose source lies outside keeps its value. A pixel has 1 to 4 channels.
void warpRow(ConstPlane source, int channels, const AffineMap& map, uint8_t* row, int y, int first, int last);

}  // namespace kelo
