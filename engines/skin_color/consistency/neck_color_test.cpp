/*
 * Checks how much of a difference between face and neck is kept as a correction, and that a neck
 * is measured from the right pixels. The first test feeds plain numbers to the two limiting
 * functions. The second paints one image under a neck mask of half its size and measures it in HSV
 * and in Lab, repainting image or mask between the calls, so its steps build on each other.
 */
#include "engines/skin_color/consistency/neck_color.h"

#include <gtest/gtest.h>

#include "kelo/color.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

TEST(NeckColor, correctsSmallDifferencesInFull) {
  // Up to 0.06 the hue's difference is kept whole, then less and less of it: 0.07 gives 0.0621 and
  // 0.1 nothing.
  const struct {
    float difference, corrected;
  } hues[] = {{0.06f, 0.06f}, {0.064f, 0.06388889f}, {0.07f, 0.0621f}, {0.1f, 0}};
  for (const auto& c : hues) {
    const Hsv delta = correctedPart({0.55f + c.difference, 0.3f, 0.8f}, {0.55f, 0.4f, 0.7f});
    EXPECT_NEAR(delta.h, c.corrected, 1e-4);
    // Of -0.1 in saturation -0.045 is kept and of 0.1 in value 0.04, whatever the hue does.
    EXPECT_NEAR(delta.s, -0.045f, 1e-6);
    EXPECT_NEAR(delta.v, 0.04f, 1e-6);
  }
  // A hue difference of 0.05 is small enough for full correction, yet with the face 0.16 brighter
  // than this dark neck nothing is kept.
  const Hsv dark = correctedPart({0.6f, 0.3f, 0.66f}, {0.55f, 0.4f, 0.5f});
  EXPECT_EQ(dark.h + dark.s + dark.v, 0);
  const Hsv bright = correctedPart({0.55f, 0.5f, 0.7f}, {0.55f, 0.4f, 0.8f});
  EXPECT_EQ(bright.s, 0);
  EXPECT_EQ(bright.v, 0) << "no neck becomes darker";

  LabBodyShift lab = {.deltaL = 30, .deltaA = -7, .deltaB = 8};
  keepCorrectedPart(lab);
  EXPECT_NEAR(lab.deltaL, 4.3, 0.01);
  EXPECT_NEAR(lab.deltaA, -5, 0.01);
  EXPECT_NEAR(lab.deltaB, 2, 0.01);
}

TEST(NeckColor, isMeasuredWhereItShows) {
  // A neck of one colour, half of it in deep shadow.
  constexpr int kWidth = 64, kHeight = 32;
  testing::GuardedImage image(kPixelNV21, kWidth, kHeight);
  testing::GuardedBlock<uint8_t> neck(32, 16);
  fillPlane(neck.plane(), 0);
  fillPlane(neck.plane().part(8, 0, 24, 16), 255);
  // Left and right are even image columns, since each chroma pair, V before U, serves two of them.
  const auto paint = [&](int left, int right, uint8_t y, uint8_t v, uint8_t u) {
    fillPlane(plane(*image).part(left, 0, right - left, kHeight), y);
    for (int row = 0; row < kHeight / 2; ++row)
      for (int x = left; x < right; x += 2) {
        plane(*image, 1).row(row)[x] = v;
        plane(*image, 1).row(row)[x + 1] = u;
      }
  };
  paint(0, 16, 90, 90, 180);
  paint(16, 36, 170, 150, 110);
  // The shadow takes 28 of the mask's 48 columns, so a median over the whole mask would be the
  // shadow's colour.
  paint(36, kWidth, 30, 128, 128);

  HsvBodyShift hsv;
  ASSERT_TRUE(compareNeckInHsv(*image, *neck.get(), {0.56f, 0.2f, 0.9f}, hsv).ok());
  float b, g, r, h, s, v;
  yuv2bgr(&b, &g, &r, 170, 110, 150);
  bgr2hsv(&h, &s, &v, b, g, r, 0.5f);
  EXPECT_EQ(hsv.neck.h, h);
  EXPECT_EQ(hsv.neck.s, s);
  EXPECT_EQ(hsv.neck.v, v);
  EXPECT_NE(hsv.delta.s, 0);

  paint(36, kWidth, 170, 150, 110);
  float x, y, z, l, a, labB;
  rgb2xyz(&x, &y, &z, r, g, b);
  xyz2lab(&l, &a, &labB, x, y, z, 95.05f, 100, 108.9f);
  LabBodyShift lab;
  // The face is the neck's own colour plus 2, -1 and 3, which the deltas must give back.
  ASSERT_TRUE(compareNeckInLab(*image, *neck.get(), l + 2, a - 1, labB + 3, lab).ok());
  EXPECT_EQ(lab.neckL, l);
  EXPECT_NEAR(lab.deltaL, 2, 0.001);
  EXPECT_NEAR(lab.deltaA, -1, 0.001);
  EXPECT_NEAR(lab.deltaB, 3, 0.001);

  // A weight of 100 throughout is too little to count as a neck.
  fillPlane(neck.plane(), 100);
  EXPECT_FALSE(compareNeckInHsv(*image, *neck.get(), {0.56f, 0.2f, 0.9f}, hsv).ok());
}

}  // namespace
}  // namespace kelo
