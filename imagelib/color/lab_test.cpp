/*
 * Checks the conversions to and from CIE Lab in two ways. The single-colour functions are held
 * against the known values of white and black, and must bring a grid of colours through XYZ and
 * Lab and back nearly unchanged. They then serve as the reference for yuvToLab on whole planes,
 * whose result labToYuv must turn back into the first bytes within a step.
 */
#include "imagelib/color/lab_planes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "kelo/color.h"

namespace kelo {
namespace {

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
    // The digits of i in base 5 pick the channels, in steps of 60 from 0 to 240: 37 gives red 120,
    // green 120 and blue 60.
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
    // A chroma of 255.5 would round to 256 and wrap to 0 in a byte, hence the limit before
    // rounding.
    for (int k = 0; k < 3; ++k) yuv[k * kSize + i] = static_cast<uint8_t>(std::lround(std::min(color[k], 255.0f)));
  }
  const uint8_t greys[] = {0, 255};
  for (int i = 0; i < 2; ++i) yuv[i] = greys[i], yuv[kSize + i] = yuv[2 * kSize + i] = 128;

  yuvToLab(bytes(yuv), {at(0), at(1), at(2)});
  labToYuv({at(0), at(1), at(2)}, bytes(back));
  for (int i = 0; i < kSize; ++i) {
    float b, g, r, x, y, z, color[3];
    yuv2bgr(&b, &g, &r, yuv[i], yuv[kSize + i], yuv[2 * kSize + i]);
    // The tables behind yuvToLab end at 0 and 300, so the reference has to cut its channels there
    // too.
    const auto clamped = [](float channel) { return std::clamp(channel, 0.0f, 300.0f); };
    rgb2xyz(&x, &y, &z, clamped(r), clamped(g), clamped(b));
    xyz2lab(&color[0], &color[1], &color[2], x, y, z, 95.05f, 100, 108.9f);
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(lab[k * kSize + i], color[k], 0.3) << i << " " << k;
    // Colours outside the range of bytes are cut on the way back and can't return to the same YUV.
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
