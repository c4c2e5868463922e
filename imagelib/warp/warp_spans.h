// Fills rows of pixels, each pulling a bilinear sample from where an affine map takes it.
#pragma once

#include <cstdint>
#include <span>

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

// Columns of a row, both included; empty when the last comes first.
struct Span {
  int first, last;
};

// Fills a span in each row of the target, from row y on. The last row and column of the source aren't interpolated; a
// pixel whose source lies outside keeps its value. A pixel has 1 to 4 channels.
void warpSpans(ConstPlane source, int channels, const AffineMap& map, Plane target, int y, std::span<const Span> spans);

}  // namespace kelo
