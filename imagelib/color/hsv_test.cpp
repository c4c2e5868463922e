/*
 * Tests the HSV conversions at three levels: single colours, NV21 images with interleaved floats,
 * and planes through yuvToHsv and hsvToYuv. Apart from the table of known hues and the refused
 * images, the tests are round trips, so they notice when one direction changes without the other.
 * Fixed seeds make the random ones repeatable.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "imagelib/base/result.h"
#include "imagelib/color/hsv_planes.h"
#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// Covers the three primaries, grey, and a shift that wraps: red moves from 0 to 0.5, blue from 2/3
// past a full turn to 1/6.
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
    // Steps through ten levels per channel, with blue changing fastest: i = 905 gives b 140, g 0
    // and r 252.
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
  // 1030 pixels need two strips of 512 and a short one of 6, so both the seams and the remainder
  // are tested.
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
  // Luma and chroma each pass through floats and are rounded to bytes again, hence the one step
  // allowed.
  for (int i = 0; i < 2; ++i) EXPECT_LE(testing::largestDifference(plane(*source, i), plane(*target, i)), 1);
  EXPECT_TRUE(target.intact());
}

TEST(Hsv, RefusesImagesWithoutPairsOfChroma) {
  // Sized for 20 pixels, the most that an image in the list has.
  std::vector<float> hsv(3 * 5 * 4);
  for (const auto& [format, width, height] : {std::tuple{kPixelGray, 4, 4},
                                              {kPixelBGR, 4, 4},
                                              {kPixelYV12, 4, 4},
                                              {kPixelNV12, 4, 4},
                                              {kPixelNV21, 5, 4},
                                              {kPixelNV21, 4, 5}}) {
    SCOPED_TRACE(::testing::Message() << format << ", " << width << " x " << height);
    GuardedImage image(format, width, height);
    // Other formats are refused as such even with even sizes; NV21 gets as far as the size check
    // and fails on its odd side.
    EXPECT_EQ(_NV212HSV_NEON(image.get(), hsv.data()), format == kPixelNV21 ? kInvalidValue : kFormatMismatch);
    EXPECT_EQ(_HSV2NV21_NEON(hsv.data(), image.get()), format == kPixelNV21 ? kInvalidValue : kFormatMismatch);
  }
}

TEST(Hsv, PlanesComeBackWhateverTheirColour) {
  constexpr int kWidth = 77, kHeight = 5, kSize = kWidth * kHeight;
  std::vector<uint8_t> yuv(3 * kSize), back(3 * kSize);
  std::vector<float> hsv(3 * kSize);
  std::mt19937 random(1);
  // Any byte triple may occur, including ones with BGR channels below 0 or above 255. The exact
  // comparison at the end would fail if either function clamped BGR.
  for (uint8_t& sample : yuv) sample = static_cast<uint8_t>(random());
  // Views one of three planes stored back to back, with rows that follow each other without
  // padding.
  const auto bytes = [](std::vector<uint8_t>& data, int i) { return Plane{&data[i * kSize], kWidth, kHeight, kWidth}; };
  const auto floats = [&](int i) { return PlaneOf<float>{&hsv[i * kSize], kWidth, kHeight, kWidth}; };
  yuvToHsv({bytes(yuv, 0), bytes(yuv, 1), bytes(yuv, 2)}, {floats(0), floats(1), floats(2)});
  hsvToYuv({floats(0), floats(1), floats(2)}, {bytes(back, 0), bytes(back, 1), bytes(back, 2)});
  for (int i = 0; i < 3 * kSize; ++i) ASSERT_EQ(back[i], yuv[i]) << i;
}

}  // namespace
}  // namespace kelo
