/*
 * Paints three bands under a full mask and checks that glare counts as skin but not as colour, and
 * that evenness depends on where the split line runs.
 */
#include "engines/skin_color/hsv/skin_statistics.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

// Two colours of skin above each other, and a glare that has none.
TEST(SkinStatistics, measureWhatShowsItsColour) {
  constexpr int kSide = 40;
  testing::GuardedImage image(kPixelNV21, kSide, kSide);
  testing::GuardedBlock<uint8_t> mask(kSide, kSide);
  fillPlane(mask.plane(), 255);
  const auto paint = [&](int first, int end, uint8_t y, uint8_t v, uint8_t u) {
    fillPlane(plane(*image).rows(first, end), y);
    for (int row = first / 2; row < end / 2; ++row)
      for (int x = 0; x < kSide; ++x) plane(*image, 1).row(row)[x] = x % 2 ? u : v;
  };
  // Luma 250 is too bright to show colour, so these 24 rows reach skinRatio alone. Of the rest the
  // first colour has 400 pixels and the second 240, which makes the first the median.
  paint(0, 24, 250, 128, 128);
  paint(24, 34, 150, 155, 108);
  paint(34, 40, 150, 120, 100);
  // The first line parts the two colours. The second runs below the last row, so one side stays
  // empty.
  const SplitLine line = {{0, 34}, {39, 34}}, below = {{0, kSide}, {39, kSide}};
  HsvTune tune;
  SkinMeasurement skin;
  ASSERT_TRUE(measureColor(*image, mask.plane(), &line, tune, skin).ok());
  EXPECT_NEAR(skin.median.h, 0.552, 0.001);
  EXPECT_LT(skin.evenness, 0.5f);
  EXPECT_FLOAT_EQ(tune.skinRatio, 1);
  ASSERT_TRUE(measureColor(*image, mask.plane(), &below, tune, skin).ok());
  EXPECT_EQ(skin.evenness, 1);
}

}  // namespace
}  // namespace kelo
