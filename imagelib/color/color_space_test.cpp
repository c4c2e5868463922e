#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(Hsv, KnownHues) {
  const struct {
    float b, g, r, shift, h, s, v;
  } colors[] = {{0, 0, 255, 0, 0, 1, 1},          {0, 255, 0, 0, 1 / 3.0f, 1, 1}, {255, 0, 0, 0, 2 / 3.0f, 1, 1},
                {128, 128, 128, 0, 0, 0, 0.502f}, {0, 0, 255, 0.5f, 0.5f, 1, 1},  {255, 0, 0, 0.5f, 1 / 6.0f, 1, 1}};
  for (const auto& color : colors) {
    SCOPED_TRACE(::testing::Message() << color.b << " " << color.g << " " << color.r << " " << color.shift);
    float h, s, v;
    bgr2hsv(&h, &s, &v, color.b, color.g, color.r, color.shift);
    EXPECT_NEAR(h, color.h, 1e-5);
    EXPECT_NEAR(s, color.s, 1e-5);
    EXPECT_NEAR(v, color.v, 1e-4);
  }
}

TEST(Hsv, ComesBack) {
  for (int i = 0; i < 1000; ++i) {
    const float b = i % 10 * 28, g = i / 10 % 10 * 28, r = i / 100 * 28;
    float h, s, v, b2, g2, r2;
    bgr2hsv(&h, &s, &v, b, g, r, 0.5f);
    hsv2bgr(&b2, &g2, &r2, h + i % 3, s, v, 0.5f);  // whole turns change nothing
    EXPECT_NEAR(b, b2, 0.001) << i;
    EXPECT_NEAR(g, g2, 0.001) << i;
    EXPECT_NEAR(r, r2, 0.001) << i;
  }
}

TEST(Hsv, WholeImageKeepsLumaAndEachBlocksFirstChroma) {
  constexpr int kWidth = 1030, kHeight = 4;  // longer than a strip
  // Mild colours, which HSV holds without clamping.
  GuardedImage source(kPixelNV21, kWidth, kHeight), target(kPixelNV21, kWidth, kHeight);
  std::mt19937 random(1);
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < kHeight >> i; ++y)
      for (int x = 0; x < kWidth; ++x) plane(*source, i).row(y)[x] = static_cast<uint8_t>(108 + random() % 40);

  std::vector<float> hsv(3 * kWidth * kHeight);
  ASSERT_EQ(_NV212HSV_NEON(source.get(), hsv.data()), 0);
  ASSERT_EQ(_HSV2NV21_NEON(hsv.data(), target.get()), 0);
  for (int i = 0; i < 2; ++i) EXPECT_LE(testing::largestDifference(plane(*source, i), plane(*target, i)), 1);
  EXPECT_TRUE(target.intact());
}

TEST(Lab, WhiteBlackAndBack) {
  float x, y, z, l, a, b;
  rgb2xyz(&x, &y, &z, 255, 255, 255);
  EXPECT_NEAR(x, 95.05, 0.01);
  EXPECT_NEAR(y, 100, 0.01);
  EXPECT_NEAR(z, 108.9, 0.01);
  xyz2lab(&l, &a, &b, x, y, z, 95.05f, 100, 108.9f);
  EXPECT_NEAR(l, 100, 0.01);
  EXPECT_NEAR(a, 0, 0.01);
  EXPECT_NEAR(b, 0, 0.01);
  xyz2lab(&l, &a, &b, 0, 0, 0, 95.05f, 100, 108.9f);
  EXPECT_NEAR(l, 0, 0.001);

  for (int i = 0; i < 125; ++i) {
    const float red = i % 5 * 60, green = i / 5 % 5 * 60, blue = i / 25 * 60;
    rgb2xyz(&x, &y, &z, red, green, blue);
    xyz2lab(&l, &a, &b, x, y, z, 95.05f, 100, 108.9f);
    lab2xyz(&x, &y, &z, l, a, b, 95.05f, 100, 108.9f);
    float r2, g2, b2;
    xyz2rgb(&r2, &g2, &b2, x, y, z);
    EXPECT_NEAR(r2, red, 0.2) << i;
    EXPECT_NEAR(g2, green, 0.2) << i;
    EXPECT_NEAR(b2, blue, 0.2) << i;
  }
}

}  // namespace
}  // namespace kelo
