/*
 * Calls addGloss() alone on a grey picture with a bright stripe, dimmed evenly by a chosen amount,
 * and reads the pixel in the middle of the stripe. Only the gloss mask is set up, as the function
 * uses no other part of the mouth.
 */
#include <gtest/gtest.h>

#include "engines/face_beauty/lips/lip_effects.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(LipHighlight, isForLipsThatAreDimmedALittle) {
  constexpr int kSize = 40, kBright = 210;
  const auto shining = [](int dimmed) {
    Mouth mouth;
    EXPECT_TRUE(mouth.gloss.create(nullptr, kSize, kSize).ok());
    fillPlane(plane(*mouth.gloss), 255);
    GuardedImage before(kPixelNV21, kSize, kSize), picture(kPixelNV21, kSize, kSize);
    for (int y = 0; y < kSize; ++y)
      for (int x = 0; x < kSize; ++x) {
        const int luma = std::abs(x - kSize / 2) < 2 ? kBright : std::abs(x - kSize / 2) < 4 ? kBright - 10 : 100;
        plane(*before).row(y)[x] = static_cast<uint8_t>(luma);
        plane(*picture).row(y)[x] = static_cast<uint8_t>(luma - dimmed);
      }
    EXPECT_TRUE(addGloss(nullptr, mouth, *before, 1, *picture).ok());
    return int{plane(*picture).row(kSize / 2)[kSize / 2]};
  };
  // Three columns get 5 x 3 levels each, spread over 21.
  EXPECT_NEAR(shining(3), kBright + 15 * 3 / 21, 1);
  // A mean of 8 leaves a gain of 0, so the pixel stays at 202.
  EXPECT_EQ(shining(8), kBright - 8);
  EXPECT_EQ(shining(0), kBright);
}

}  // namespace
}  // namespace kelo
