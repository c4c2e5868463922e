/*
 * Checks with two pixels of the neck's colour that the one under the mask moves and the other
 * keeps its exact values.
 */
#include "engines/skin_color/consistency/body_tuning.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

TEST(BodyTuning, movesTheNecksColour) {
  testing::GuardedBlock<uint8_t> mask(2, 1);
  mask.at(0, 0) = 255;
  mask.at(1, 0) = 0;
  const Hsv neck = {0.55f, 0.35f, 0.6f};
  float h[] = {neck.h, neck.h}, s[] = {neck.s, neck.s}, v[] = {neck.v, neck.v};
  const HsvPlanes pixels = {{h, 2, 1, 2}, {s, 2, 1, 2}, {v, 2, 1, 2}};
  matchBodyToFace({.neck = neck, .delta = {0.02f, -0.03f, 0.04f}}, {.width = 2, .frameWidth = 2, .frameHeight = 1},
                  *mask.get(), pixels);
  // At the neck, hue gets 0.6 of its delta, and a weight of 255 counts as 255/256: 0.55 + 0.012 *
  // 0.99609 = 0.561953.
  EXPECT_NEAR(h[0], 0.561953, 1e-5);
  EXPECT_NEAR(s[0], 0.330576, 1e-5);
  EXPECT_NEAR(v[0], 0.639844, 1e-5);
  EXPECT_EQ(h[1], neck.h);
  EXPECT_EQ(s[1], neck.s);
  EXPECT_EQ(v[1], neck.v);
}

}  // namespace
}  // namespace kelo
