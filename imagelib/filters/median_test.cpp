/*
 * Checks the medians against small arrays worked out by hand and against sorted samples from a
 * random NV21 image. The second test repeats the mapping from mask to image in integers, then
 * clears the mask to see the result for no covered pixel.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "imagelib/base/result.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// The lower middle counts: 0, 255, 255 has 3 / 2 - 1 = 0 as its index and gives 0.
TEST(Median, countsHalfOfTheValues) {
  const std::pair<std::vector<uint8_t>, int> cases[] = {
      {{3, 1, 2, 2}, 2}, {{255, 255, 0}, 0}, {{0, 255, 255, 255}, 255}, {{7}, 0}, {{}, 0}};
  for (const auto& [values, median] : cases)
    EXPECT_EQ(VFindMidVal_U8(values.data(), static_cast<int64_t>(values.size())), median);
}

TEST(Median, ofTheColoursUnderAMask) {
  std::mt19937 random(4);
  GuardedImage image(kPixelNV21, 38, 26);
  GuardedBlock<uint8_t> mask(15, 9);
  image.fillRandom(random);
  testing::fillRandom(mask.plane(), random);
  // Puts a value on either side of the threshold, whatever the random mask holds.
  mask.at(3, 3) = 127, mask.at(4, 3) = 128;
  std::vector<uint8_t> samples[3];
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 15; ++x) {
      if (mask.at(x, y) < 128) continue;
      const int column = x * 38 / 15, row = y * 26 / 9;
      const uint8_t* pair = plane(*image, 1).row(row / 2) + column / 2 * 2;
      samples[0].push_back(plane(*image).row(row)[column]);
      samples[1].push_back(pair[1]);
      samples[2].push_back(pair[0]);
    }
  uint32_t expected = 0, colour = 1;
  for (std::vector<uint8_t>& values : samples) {
    std::sort(values.begin(), values.end());
    // Y ends up in the highest of the three bytes, as the samples are kept in the order Y, U, V.
    expected = expected << 8 | values[values.size() / 2 - 1];
  }
  EXPECT_EQ(VFindMidColorWithMask(image.get(), mask.get(), &colour), kOk);
  EXPECT_EQ(colour, expected);
  fillPlane(mask.plane(), 127);
  EXPECT_EQ(VFindMidColorWithMask(image.get(), mask.get(), &colour), -100);
  EXPECT_EQ(colour, 0u);
}

}  // namespace
}  // namespace kelo
