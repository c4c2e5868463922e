/*
 * Checks the colour-based skin mask against its lookup table, against a portrait whose skin is
 * known, and through the mean face colour computed from it. A table index joins luma in 16 steps
 * with U and V in 128 steps, and the tests rebuild that index to predict mask values. The portrait
 * test uses the NV21 mask as reference for the other pixel formats, so it compares that mask with
 * the known skin first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "kelo/color.h"
#include "kelo/masks.h"
#include "kelo/resize.h"
#include "testing/guarded_image.h"
#include "testing/portrait.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

TEST(BayesSkin, TableKnowsSkinFromOtherColors) {
  VLUTDESC description;
  ASSERT_EQ(VGetDefLUT(&description), 0);
  // Luma takes the bits from 14 up, U the next seven and V the lowest seven. Y 150, U 110 and V
  // 150 lead here: 150 >> 4 is 9, 110 >> 1 is 55 and 150 >> 1 is 75.
  EXPECT_EQ(description.pu8Table[(9 << 14) | (55 << 7) | 75], 255);

  const struct {
    uint8_t r, g, b;
    bool skin;
  } colors[] = {{235, 200, 180, true},  {200, 150, 125, true},  {90, 60, 48, true},   {128, 128, 128, false},
                {255, 255, 255, false}, {110, 160, 220, false}, {70, 130, 50, false}, {255, 0, 0, false}};
  for (const auto& color : colors) {
    float y, u, v;
    bgr2yuv(&y, &u, &v, color.b, color.g, color.r);
    const int index = (int(y) >> 4) << 14 | (int(u) >> 1) << 7 | int(v) >> 1;
    const int likelihood = description.pu8Table[index];
    EXPECT_TRUE(color.skin ? likelihood == 255 : likelihood < 30)
        << int{color.r} << "," << int{color.g} << "," << int{color.b} << ": " << likelihood;
  }
}

TEST(BayesSkin, PortraitsSkinIsFoundInEveryFormat) {
  const Portrait portrait(240, 320);
  GuardedImage nv21 = portrait.nv21();
  GuardedBlock<uint8_t> reference(240, 320);
  ASSERT_EQ(VSkinMask_Bayes_YUV(nullptr, nv21.get(), reference.get()), 0);

  int skin = 0, found = 0, foundBehind = 0;
  for (int y = 0; y < 320; ++y)
    for (int x = 0; x < 240; ++x) {
      // Skin counts where the portrait's skin plane is a full 255, and background where the person
      // plane is 0, so values in between can't fail the test.
      const bool isFound = reference.at(x, y) >= 128, isSkin = plane(*portrait.skin).row(y)[x] == 255;
      skin += isSkin;
      found += isSkin && isFound;
      foundBehind += plane(*portrait.person).row(y)[x] == 0 && isFound;
    }
  // One skin pixel in a hundred may be missed. The strict comparison also fails for a portrait
  // without skin, since 0 > 0 is false.
  EXPECT_GT(found, skin * 99 / 100);
  EXPECT_EQ(foundBehind, 0);

  for (const uint32_t format : {kPixelYV12, kPixelNV12, kPixelBGR, kPixelRGB, kPixelYUV444}) {
    SCOPED_TRACE(format);
    GuardedImage image(format, 240, 320);
    ASSERT_EQ(VImgFmtTransfer(nv21.get(), image.get()), 0);
    GuardedBlock<uint8_t> mask(240, 320);
    ASSERT_EQ(VSkinMask_Bayes_RGB(nullptr, image.get(), mask.get()), 0);
    // Rounded colours may fall into the next cell of the table.
    EXPECT_LT(largestDifference(mask.plane(), reference.plane()), 64);
    EXPECT_TRUE(mask.intact());
  }
}

// At the mask's size, picked from the image where that is larger.
TEST(BayesSkin, EveryPixelIsLookedUp) {
  VLUTDESC table;
  VGetDefLUT(&table);
  std::mt19937 random(1);
  for (const uint32_t format : {kPixelNV21, kPixelYV12})
    for (const int reduction : {1, 2}) {
      GuardedImage image(format, 36 * reduction, 22 * reduction), small(format, 36, 22);
      VImgResize(nullptr, image.fillRandom(random).get(), small.get(), kResizeNearest);
      GuardedBlock<uint8_t> mask(36, 22);
      ASSERT_EQ(VSkinMask_Bayes_YUV(nullptr, image.get(), mask.get()), 0);
      for (int y = 0; y < 22; ++y)
        for (int x = 0; x < 36; ++x) {
          const uint8_t* chroma = plane(*small, 1).row(y / 2);
          // NV21 stores V before U in one plane, so x 5 finds V at byte 4 and U at byte 5. YV12
          // has V in plane 1 and U in plane 2, both at column 2.
          const int v = format == kPixelNV21 ? chroma[x / 2 * 2] : chroma[x / 2];
          const int u = format == kPixelNV21 ? chroma[x / 2 * 2 + 1] : plane(*small, 2).row(y / 2)[x / 2];
          const int index = plane(*small).row(y)[x] / 16 << 14 | u / 2 << 7 | v / 2;
          ASSERT_EQ(mask.at(x, y), table.pu8Table[index]) << format << ": " << x << "," << y;
        }
      EXPECT_TRUE(mask.intact());
    }
}

TEST(BayesSkin, MasksOfOtherSizes) {
  GuardedImage bgr(kPixelBGR, 202, 102);
  for (int y = 0; y < 102; ++y)
    for (int x = 0; x < 202; ++x)
      std::copy_n(std::array<uint8_t, 3>{125, 150, 200}.data(), 3, plane(*bgr).row(y) + 3 * x);
  // Half of 202 by 102 is 101 by 51. The odd last column and row, 100 and 50, are expected to be 0
  // although the image has one skin colour throughout.
  GuardedBlock<uint8_t> mask(101, 51);
  ASSERT_EQ(VSkinMask_Bayes_RGB(nullptr, bgr.get(), mask.get()), 0);
  for (int y = 0; y < 51; ++y)
    for (int x = 0; x < 101; ++x) ASSERT_EQ(mask.at(x, y), x < 100 && y < 50 ? 255 : 0) << x << "," << y;
  EXPECT_TRUE(mask.intact());

  GuardedImage nv21(kPixelNV21, 202, 102);
  EXPECT_EQ(VSkinMask_Bayes_YUV(nullptr, nv21.get(), mask.get()), -1) << "no NV21 image has an odd size";
  GuardedImage gray(kPixelGray, 101, 51);
  EXPECT_EQ(VSkinMask_Bayes_RGB(nullptr, gray.get(), mask.get()), -4);
  // The first call left 255 in the mask, so a maximum of 0 shows that failure empties it.
  EXPECT_EQ(VBlkMaxValue(mask.get()), 0u);
}

// The more a colour looks like skin, the more it counts; pixels outside the discs in the faces' middle don't.
TEST(BayesSkin, MeanColorIsThatOfTheFacesSkin) {
  std::mt19937 random(2);
  GuardedImage rgb(kPixelRGB, 200, 100);
  // The largest value is 170 + 60 + 9 = 239, so the pattern fits a byte without wrapping.
  for (int y = 0; y < 100; ++y)
    for (int x = 0; x < 600; ++x)
      plane(*rgb).row(y)[x] =
          static_cast<uint8_t>(std::array{170, 120, 95}[x % 3] + 15 * ((x / 50 + y / 9) % 5) + random() % 10);
  GuardedBlock<uint8_t> skin(200, 100);
  ASSERT_EQ(VSkinMask_Bayes_RGB(nullptr, rgb.get(), skin.get()), 0);

  // The first two faces have a shorter side of 60, and the discs below have radius 24, two fifths
  // of it. The third starts at x 300, beyond the 200 columns, and must add nothing.
  VRECT faces[] = {{0, 0, 100, 60}, {110, 20, 170, 92}, {300, 0, 400, 100}};
  VFACERECTS list = {faces, 3};
  uint64_t weight = 0, sums[3] = {};
  for (const auto& [centreX, centreY] : {std::pair{50, 30}, {140, 56}})
    for (int y = 0; y < 100; ++y)
      for (int x = 0; x < 200; ++x) {
        if ((x - centreX) * (x - centreX) + (y - centreY) * (y - centreY) > 24 * 24) continue;
        weight += skin.at(x, y);
        for (int i = 0; i < 3; ++i) sums[i] += skin.at(x, y) * plane(*rgb).row(y)[3 * x + i];
      }
  uint32_t color = 1;
  EXPECT_EQ(VGetAverSkinRGBByFaceRect(nullptr, rgb.get(), &list, &color), 0);
  // Red goes into the highest of three bytes, and each mean is rounded down before the shift: 180,
  // 130 and 100 give 0xB48264.
  EXPECT_EQ(color, sums[0] / weight << 16 | sums[1] / weight << 8 | sums[2] / weight);

  // The 1 must survive both failures below: a black image has no skin to weigh, and an empty list
  // has no face.
  color = 1;
  fillPlane(plane(*rgb), 0);
  EXPECT_EQ(VGetAverSkinRGBByFaceRect(nullptr, rgb.get(), &list, &color), -100);
  list.i32Count = 0;
  EXPECT_EQ(VGetAverSkinRGBByFaceRect(nullptr, rgb.get(), &list, &color), 2);
  EXPECT_EQ(color, 1u);
}

}  // namespace
