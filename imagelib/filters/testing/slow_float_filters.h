// Blocks of floats for the tests of their filters, and what these are compared with.
#pragma once

#include <cmath>

#include "imagelib/filters/testing/slow_filters.h"
#include "testing/guarded_image.h"

namespace kelo::testing {

inline GuardedBlock<float> randomBlock(int width, int height, std::mt19937& random) {
  GuardedBlock<float> block(width, height);
  for (int i = 0; i < width * height; ++i) block.at(i % width, i / width) = static_cast<float>(random() % 25501) / 100;
  return block;
}

inline double enlarged(const PlaneOf<float>& block, int x, int y, int width, int height) {
  return enlarged(block.width, block.height, x, y, width, height, [&](int i, int j) { return block.row(j)[i]; });
}

// Of the samples around, or of a power of them.
inline double windowMean(const PlaneOf<float>& block, int x, int y, int radius, Border border, int power = 1) {
  return windowMean(block.width, block.height, x, y, radius, border,
                    [&](int i, int j) { return std::pow(double{block.row(j)[i]}, power); });
}

}  // namespace kelo::testing
