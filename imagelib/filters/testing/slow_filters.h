// What tests compare filters with: one result at a time, straight from its definition.
#pragma once

#include <algorithm>

#include "imagelib/filters/box_sums.h"

namespace kelo::testing {

// The mean of value(x, y) over the square around a place.
template <class Value>
double windowMean(int width, int height, int x, int y, int radius, Border border, Value&& value) {
  const auto inside = [border](int at, int size) {
    const int twice = border == Border::kMirroredTwice;
    while (size > 1 && (at < 0 || at >= size)) at = at < 0 ? -at - twice : 2 * size - 2 + twice - at;
    return size > 1 ? at : 0;
  };
  double sum = 0;
  int count = 0;
  for (int j = y - radius; j <= y + radius; ++j)
    for (int i = x - radius; i <= x + radius; ++i) {
      if (border == Border::kNothing && (i < 0 || i >= width || j < 0 || j >= height)) continue;
      sum += value(inside(i, width), inside(j, height));
      ++count;
    }
  return sum / count;
}

// value(x, y) of a small picture at a pixel of a larger one, or the other way round: blended from the four around, with
// the pictures' centres on each other.
template <class Value>
double enlarged(int width, int height, int x, int y, int fullWidth, int fullHeight, Value&& value) {
  const double column = std::clamp((x + 0.5) * width / fullWidth - 0.5, 0.0, width - 1.0);
  const double row = std::clamp((y + 0.5) * height / fullHeight - 0.5, 0.0, height - 1.0);
  const int left = static_cast<int>(column), above = static_cast<int>(row);
  const auto line = [&](int at) {
    const double share = column - left;
    return (1 - share) * value(left, at) + share * value(std::min(left + 1, width - 1), at);
  };
  return (1 - (row - above)) * line(above) + (row - above) * line(std::min(above + 1, height - 1));
}

}  // namespace kelo::testing
