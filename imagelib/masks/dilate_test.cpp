/*
 * Compares the dilation with a direct search of the window around each sample, for several block
 * shapes and radii, then repeats it in place.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <string>

#include "kelo/masks.h"
#include "testing/guarded_image.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

TEST(Dilate, TakesTheLargestNeighbour) {
  std::mt19937 random(5);
  // The last radius, 100, is far beyond its 9 by 8 block, so each window there covers the whole
  // block.
  for (const auto& [width, height, radius] : {std::array{1, 1, 1}, {37, 5, 3}, {5, 41, 7}, {70, 33, 2}, {9, 8, 100}}) {
    SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height) + ", radius " + std::to_string(radius));
    GuardedBlock<uint8_t> block(width, height), dilated(width, height);
    fillRandom(block.plane(), random);
    ASSERT_EQ(VBlkDilate(nullptr, block.get(), dilated.get(), radius), 0);
    uint32_t largestOfAll = 0;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        uint8_t largest = 0;
        for (int j = std::max(y - radius, 0); j <= std::min(y + radius, height - 1); ++j)
          for (int i = std::max(x - radius, 0); i <= std::min(x + radius, width - 1); ++i)
            largest = std::max(largest, block.at(i, j));
        ASSERT_EQ(dilated.at(x, y), largest) << x << "," << y;
        // Each window contains its own sample, so the largest of these maxima is also the largest
        // sample of the block.
        largestOfAll = std::max<uint32_t>(largestOfAll, largest);
      }
    EXPECT_EQ(VBlkMaxValue(block.get()), largestOfAll);
    VBlkDilate(nullptr, block.get(), block.get(), radius);
    EXPECT_TRUE(samePixels(block.plane(), dilated.plane()));
    EXPECT_TRUE(block.intact());
  }
}

}  // namespace
