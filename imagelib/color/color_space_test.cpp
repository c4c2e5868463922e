/*
 * Checks the HSV and Lab conversions against known values, then sends colours there and back and
 * compares what returns: one colour at a time, as a whole NV21 image and as separate planes.
 * Random samples come from generators seeded with 1, so a failure repeats on the next run. The
 * plane tests keep three planes back to back in one vector, channel i starting at i * kSize.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "imagelib/base/result.h"
#include "imagelib/color/hsv_planes.h"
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
    // The decimal digits of i choose the channels in steps of 28, from 0 to 252: i = 123 gives b
    // 84, g 56 and r 28.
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
  // Pass 0 fills four rows of luma, pass 1 the two rows of interleaved chroma, which hold as many
  // bytes as a luma row. Samples run from 108 to 147.
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < kHeight >> i; ++y)
      for (int x = 0; x < kWidth; ++x) plane(*source, i).row(y)[x] = static_cast<uint8_t>(108 + random() % 40);

  std::vector<float> hsv(3 * kWidth * kHeight);
  ASSERT_EQ(_NV212HSV_NEON(source.get(), hsv.data()), 0);
  ASSERT_EQ(_HSV2NV21_NEON(hsv.data(), target.get()), 0);
  // The four pixels of a block carry one chroma pair, so the top left one is enough to bring it
  // back; rounding may cost one step.
  for (int i = 0; i < 2; ++i) EXPECT_LE(testing::largestDifference(plane(*source, i), plane(*target, i)), 1);
  EXPECT_TRUE(target.intact());
}

TEST(Hsv, RefusesImagesWithoutPairsOfChroma) {
  std::vector<float> hsv(3 * 5 * 4);
  for (const auto& [format, width, height] : {std::tuple{kPixelGray, 4, 4},
                                              {kPixelBGR, 4, 4},
                                              {kPixelYV12, 4, 4},
                                              {kPixelNV12, 4, 4},
                                              {kPixelNV21, 5, 4},
                                              {kPixelNV21, 4, 5}}) {
    SCOPED_TRACE(::testing::Message() << format << ", " << width << " x " << height);
    GuardedImage image(format, width, height);
    // Format is judged before size, so the two odd NV21 images are the ones reported as invalid.
    EXPECT_EQ(_NV212HSV_NEON(image.get(), hsv.data()), format == kPixelNV21 ? kInvalidValue : kFormatMismatch);
    EXPECT_EQ(_HSV2NV21_NEON(hsv.data(), image.get()), format == kPixelNV21 ? kInvalidValue : kFormatMismatch);
  }
}

TEST(Hsv, PlanesComeBackWhateverTheirColour) {
  constexpr int kWidth = 77, kHeight = 5, kSize = kWidth * kHeight;
  std::vector<uint8_t> yuv(3 * kSize), back(3 * kSize);
  std::vector<float> hsv(3 * kSize);
  std::mt19937 random(1);
  // Random bytes give many YUV triples outside what BGR bytes can hold. They must still return
  // exactly, so the floats in between may not be clamped.
  for (uint8_t& sample : yuv) sample = static_cast<uint8_t>(random());
  const auto bytes = [](std::vector<uint8_t>& data, int i) { return Plane{&data[i * kSize], kWidth, kHeight, kWidth}; };
  const auto floats = [&](int i) { return PlaneOf<float>{&hsv[i * kSize], kWidth, kHeight, kWidth}; };
  VYuv2HsvImg_neon({bytes(yuv, 0), bytes(yuv, 1), bytes(yuv, 2)}, {floats(0), floats(1), floats(2)});
  VHsv2YuvImg_neon({floats(0), floats(1), floats(2)}, {bytes(back, 0), bytes(back, 1), bytes(back, 2)});
  for (int i = 0; i < 3 * kSize; ++i) ASSERT_EQ(back[i], yuv[i]) << i;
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
  // The line near black gives about -0.0001 here, which the clamp in xyz2lab lifts to 0.
  xyz2lab(&l, &a, &b, 0, 0, 0, 95.05f, 100, 108.9f);
  EXPECT_NEAR(l, 0, 0.001);

  for (int i = 0; i < 125; ++i) {
    // The base 5 digits of i choose the channels in steps of 60: i = 38 gives red 180, green 120
    // and blue 60.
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

TEST(Lab, PlanesAgreeWithSingleColoursAndComeBack) {
  constexpr int kWidth = 301, kHeight = 7, kSize = kWidth * kHeight;  // longer than a strip
  std::vector<uint8_t> yuv(3 * kSize), back(3 * kSize);
  std::vector<float> lab(3 * kSize);
  const auto bytes = [](std::vector<uint8_t>& data) {
    const auto at = [&](int i) { return Plane{&data[i * kSize], kWidth, kHeight, kWidth}; };
    return YuvPlanes{at(0), at(1), at(2)};
  };
  const auto at = [&](int i) { return PlaneOf<float>{&lab[i * kSize], kWidth, kHeight, kWidth}; };

  std::mt19937 random(1);
  for (int i = 0; i < kSize; ++i) {
    const auto channel = [&] { return static_cast<float>(random() % 256); };
    float color[3];
    bgr2yuv(&color[0], &color[1], &color[2], channel(), channel(), channel());
    // A sample of 255.5 would round to 256 and wrap to 0 in the cast, so it is cut to 255 first.
    for (int k = 0; k < 3; ++k) yuv[k * kSize + i] = static_cast<uint8_t>(std::lround(std::min(color[k], 255.0f)));
  }
  const uint8_t greys[] = {0, 255};
  // The first two pixels become pure black and white, with neutral chroma, for the exact check at
  // the end.
  for (int i = 0; i < 2; ++i) yuv[i] = greys[i], yuv[kSize + i] = yuv[2 * kSize + i] = 128;

  colorTransform_yuv2LAB_opt(bytes(yuv), {at(0), at(1), at(2)});
  colorTransform_LAB2yuv_opt({at(0), at(1), at(2)}, bytes(back));
  for (int i = 0; i < kSize; ++i) {
    float b, g, r, x, y, z, color[3];
    yuv2bgr(&b, &g, &r, yuv[i], yuv[kSize + i], yuv[2 * kSize + i]);
    // Channels past 255 still count up to 300 in the expected Lab values, so the plane conversion
    // has to cut at the same limits to agree.
    const auto clamped = [](float channel) { return std::clamp(channel, 0.0f, 300.0f); };
    rgb2xyz(&x, &y, &z, clamped(r), clamped(g), clamped(b));
    xyz2lab(&color[0], &color[1], &color[2], x, y, z, 95.05f, 100, 108.9f);
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(lab[k * kSize + i], color[k], 0.3) << i << " " << k;
    // Lab is compared for all pixels, but the way back just for colours that fit into bytes: the
    // others were cut above or cannot be reached again.
    if (std::min({b, g, r}) < 0 || std::max({b, g, r}) > 255) continue;
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(back[k * kSize + i], yuv[k * kSize + i], 1) << i << " " << k;
  }
  for (int k = 0; k < 3; ++k) {
    EXPECT_EQ(back[k * kSize], yuv[k * kSize]);
    EXPECT_EQ(back[k * kSize + 1], yuv[k * kSize + 1]);
  }
}

}  // namespace
}  // namespace kelo
