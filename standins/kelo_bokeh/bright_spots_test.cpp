/*
 * Paints one lamp among bright things that must be refused, each for its own reason, and expects
 * only the lamp to be found.
 */
#include "standins/kelo_bokeh/bright_spots.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace kelo::bokeh {
namespace {

TEST(BrightSpots, areSmallLightsThatStandAlone) {
  std::vector<uint8_t> samples(400 * 300, 100);
  VImage picture = {.u32PixelArrayFormat = kPixelGray, .i32Width = 400, .i32Height = 300};
  picture.ppu8Plane[0] = samples.data();
  picture.pi32Pitch[0] = 400;
  const auto paint = [&](int left, int top, int size, uint8_t level = 255) {
    for (int y = top; y < top + size; ++y) std::fill_n(samples.begin() + y * 400 + left, size, level);
  };
  paint(40, 80, 8);                                                // a lamp
  paint(200, 100, 90);                                             // a window
  paint(180, 20, 40, 200);                                         // a white thing
  // Small enough, but the blocks around it sum to 17100, above the 16800 allowed.
  paint(196, 36, 8);                                               // and where it shines
  // The first bar sees 10 bright blocks within its reach, more than twice its own 4.
  for (int i = 0; i < 6; ++i) paint(20 + 12 * i, 200 + i % 2, 8);  // a lit fence
  const BrightSpots found = findBrightSpots(picture, 250, 800, 600);
  ASSERT_EQ(found.spots.size(), 1u);
  // The photo is twice the picture's size, so the lamp's middle at 44, 84 doubles.
  EXPECT_NEAR(found.spots[0].x, 88, 4);
  EXPECT_NEAR(found.spots[0].y, 168, 4);
  EXPECT_EQ(std::ranges::count(found.mask, 255), 4);
}

}  // namespace
}  // namespace kelo::bokeh
