// What tests compare colour conversions with: one pixel at a time, in exact numbers.
#pragma once

#include <vector>

#include "imagelib/base/pixel_format.h"
#include "kelo/image.h"

namespace kelo::testing {

// A pixel in both colour models, computed the slow way.
struct Color {
  double y, u, v, b, g, r;
};

inline Color fromBgr(double b, double g, double r) {
  return {0.114 * b + 0.587 * g + 0.299 * r,
          0.5 * b - 0.16875 * r - 0.33126 * g + 128,
          0.5 * r - 0.41869 * g - 0.08131 * b + 128,
          b,
          g,
          r};
}

inline Color fromYuv(double y, double u, double v) {
  return {y, u, v, y + 1.772 * (u - 128), y - 0.34413 * (u - 128) - 0.71414 * (v - 128), y + 1.402 * (v - 128)};
}

inline bool isPacked(const VImage& image) { return image.u32PixelArrayFormat <= kPixelRGBA; }
inline bool hasBlocks(const VImage& image) { return pixelFormat(image.u32PixelArrayFormat).chromaRowsShift; }

// Where the samples of a pixel lie: B, G, R (and A), or Y, U, V. An odd last row or column has no chroma of its own.
inline std::vector<uint8_t*> samplesAt(const VImage& image, int x, int y) {
  const auto at = [&](int index, int column, int row) {
    return image.ppu8Plane[index] + int64_t{row} * image.pi32Pitch[index] + column;
  };
  switch (image.u32PixelArrayFormat) {
    case kPixelBGR:
      return {at(0, 3 * x, y), at(0, 3 * x + 1, y), at(0, 3 * x + 2, y)};
    case kPixelRGB:
      return {at(0, 3 * x + 2, y), at(0, 3 * x + 1, y), at(0, 3 * x, y)};
    case kPixelBGRA:
      return {at(0, 4 * x, y), at(0, 4 * x + 1, y), at(0, 4 * x + 2, y), at(0, 4 * x + 3, y)};
    case kPixelRGBA:
      return {at(0, 4 * x + 2, y), at(0, 4 * x + 1, y), at(0, 4 * x, y), at(0, 4 * x + 3, y)};
    case kPixelNV12:
      return {at(0, x, y), at(1, x & ~1, y / 2), at(1, x | 1, y / 2)};
    case kPixelNV21:
      return {at(0, x, y), at(1, x | 1, y / 2), at(1, x & ~1, y / 2)};
    case kPixelYUV444:
      return {at(0, x, y), at(1, x, y), at(2, x, y)};
    case kPixelYV12:
      return {at(0, x, y), at(2, x / 2, y / 2), at(1, x / 2, y / 2)};
    default:
      return {at(0, x, y)};
  }
}

inline Color colorAt(const VImage& image, int x, int y) {
  const std::vector<uint8_t*> samples = samplesAt(image, x, y);
  return isPacked(image) ? fromBgr(*samples[0], *samples[1], *samples[2])
                         : fromYuv(*samples[0], *samples[1], *samples[2]);
}

// The mean of a block, except that full chroma is thinned out by taking the block's first pixel.
inline Color blockAt(const VImage& image, int x, int y) {
  x &= ~1;
  y &= ~1;
  Color mean = colorAt(image, x, y);
  if (!isPacked(image)) return mean;
  mean.u = mean.v = 0;
  for (int i = 0; i < 4; ++i) {
    const Color color = colorAt(image, x + i % 2, y + i / 2);
    mean.u += color.u / 4;
    mean.v += color.v / 4;
  }
  return mean;
}

}  // namespace kelo::testing
