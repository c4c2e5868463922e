/*
 * Measures skin colour as the mean over a small square between two outline points. cheekColor does
 * so on both sides of the nose and keeps the brighter one, while colorBelowEye first moves the
 * eye's corners down to the cheek. The square grows with the distance of the points, and is cut to
 * the frame.
 */
#include "engines/face_beauty/common/cheek_color.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace kelo {
namespace {

// The mean colour of a square around the middle between two points, or around the frame's nearest pixel to it.
Yuv colorBetween(const VImage& image, Pixel a, Pixel b) {
  const int x = std::clamp((a.x + b.x) / 2, 0, image.i32Width - 1);
  const int y = std::clamp((a.y + b.y) / 2, 0, image.i32Height - 1);
  // Corners 20 pixels apart give a reach of 3, hence a square of 6 x 6. The 1 keeps it from being
  // empty when the points coincide, and with the centre clamped into the frame the count below
  // can't be zero.
  const int reach = std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) / 8 + 1;
  const int left = std::max(x - reach, 0), right = std::min(x + reach, image.i32Width);
  const int top = std::max(y - reach, 0), bottom = std::min(y + reach, image.i32Height);
  const ConstPlane luma = plane(image), chroma = plane(image, 1);
  int64_t sumY = 0, sumU = 0, sumV = 0;
  for (int row = top; row < bottom; ++row)
    for (int column = left; column < right; ++column) {
      // NV21 holds one V, U pair for 2 x 2 pixels, V first. Columns 6 and 7 both read the bytes 6
      // and 7.
      const uint8_t* pair = chroma.row(row / 2) + (column & ~1);
      sumY += luma.row(row)[column];
      sumV += pair[0];
      sumU += pair[1];
    }
  const auto count = static_cast<float>((right - left) * (bottom - top));
  return {static_cast<float>(sumY) / count, static_cast<float>(sumU) / count, static_cast<float>(sumV) / count};
}

}  // namespace

Bgr cheekColor(const VImage& image, OutlinePoints outline) {
  const auto colorAt = [&](int side) {
    return colorBetween(image, outline[kCheekEdges[side]], outline[kNoseWings[side]]);
  };
  const Yuv left = colorAt(0), right = colorAt(1);
  return toBgr(left.y > right.y ? left : right);
}

Yuv colorBelowEye(const VImage& image, OutlinePoints outline, int eye) {
  const Pixel outer = outline[kOuterEyeCorners[eye]], inner = outline[kInnerEyeCorners[eye]];
  // The outer corner is on the left for eye 0, but on the right for eye 1. Sorting them keeps the
  // turn below pointing to the cheek for both.
  const auto [left, right] = eye == 0 ? std::pair(outer, inner) : std::pair(inner, outer);
  // The line from left to right, turned by a quarter. Corners (90, 100) and (110, 100) give (0,
  // 20), which is down on an upright face; on a turned photo it follows the face.
  const Pixel down = {left.y - right.y, right.x - left.x};
  return colorBetween(image, {left.x + down.x, left.y + down.y}, {right.x + down.x, right.y + down.y});
}

}  // namespace kelo
