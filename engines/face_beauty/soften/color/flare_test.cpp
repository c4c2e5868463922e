/*
 * Checks removeFlare on flat grey blocks against known results, and findFlare on frames whose
 * darkest tones are set by hand.
 */
#include "engines/face_beauty/soften/color/flare.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

struct Gray {
  explicit Gray(int value)
      : y(filledBlock(8, 8, static_cast<uint8_t>(value))), u(filledBlock(8, 8, 128)), v(filledBlock(8, 8, 128)) {}
  YuvPlanes planes() const { return {plane(*y), plane(*u), plane(*v)}; }
  OwnedBlock y, u, v;
};

TEST(Flare, removalDarkensShadowsAndKeepsWhite) {
  const Flare strong = {64, 64, 64, 64};
  // These are known points of the curve for strength 64, rounded: 34.067, 113.502 and 221.861
  // between the fixed ends.
  const std::pair<int, int> known[] = {{0, 0}, {64, 34}, {128, 114}, {224, 222}, {255, 255}};
  for (const auto& [value, wanted] : known) {
    const Gray gray(value);
    removeFlare(strong, gray.planes());
    EXPECT_EQ(gray.planes().y.row(3)[3], wanted);
    EXPECT_EQ(gray.planes().u.row(3)[3], 128);
  }
}

TEST(Flare, isWhatTheDarkestTonesLack) {
  testing::GuardedImage veiled(kPixelNV21, 600, 400);
  fillPlane(plane(*veiled), 128);
  fillPlane(plane(*veiled, 1), 128);
  const Flare flare = findFlare(*veiled);
  // The samples lie around level 128, and the 8 levels that count as black come off.
  EXPECT_NEAR(flare.strength, 120, 1);
  EXPECT_EQ(flare.red, flare.blue);

  // Some true black tells that there is none, whatever tones follow.
  for (int y = 0; y < 400; ++y)
    std::fill_n(plane(*veiled).row(y), 600, static_cast<uint8_t>(std::min(60 + y / 2, 255)));
  EXPECT_GT(findFlare(*veiled).strength, 40);
  // 5 % of the samples now lie on level 0, more than the 1 % at which firstTone stops, so the veil
  // begins at 0.
  for (int y = 0; y < 20; ++y) std::fill_n(plane(*veiled).row(y), 600, uint8_t{0});
  EXPECT_EQ(findFlare(*veiled).strength, 0);
}

}  // namespace
}  // namespace kelo
