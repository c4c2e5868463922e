/*
 * Draws a bright shape on a dark eye, sharpens it at clarity 100 and compares the luma in its
 * middle for a long stripe and a small dot.
 */
#include "engines/face_beauty/eyes/sharpen_pyramid.h"

#include <gtest/gtest.h>

#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(Sharpening, sparesHairInFrontOfAnEye) {
  constexpr int kSize = 80, kWidth = 2, kDark = 20, kBright = 90;
  const auto sharpened = [](int height) {
    GuardedImage eye(kPixelNV21, kSize, kSize);
    eye.fill(0, kDark);
    const Plane luma = plane(*eye);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < kWidth; ++x) luma.row((kSize - height) / 2 + y)[(kSize - kWidth) / 2 + x] = kBright;
    EXPECT_TRUE(sharpenPyramid(nullptr, 100, *eye).ok());
    return int{luma.row(kSize / 2)[kSize / 2]};
  };
  // The stripe gains, but no more than the limit for hair; the dot is bright along no axis and
  // gains freely.
  EXPECT_GT(sharpened(kSize), kBright + 20);
  EXPECT_LE(sharpened(kSize), kBright + 40);
  EXPECT_GT(sharpened(kWidth), kBright + 80);  // a catch light
}

}  // namespace
}  // namespace kelo
