/*
 * Follows the correction of a body's colour through its steps: how much of a difference between
 * face and neck is corrected, how pixels move by it, how the neck's colour is measured, and where
 * neck and body are found. Each test stands alone and draws its own small input, so expected
 * values can be worked out by hand.
 */
#include <gmock/gmock.h>

#include "engines/skin_color/common/test_faces.h"
#include "engines/skin_color/consistency/body_skin.h"
#include "engines/skin_color/consistency/body_tuning.h"
#include "kelo/color.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(NeckColor, correctsSmallDifferencesInFull) {
  const struct {
    // In degrees the differences are 21.6, 23.04, 25.2 and 36. Up to 23 they are kept, up to 25
    // they stay at 23, and then they fall to 0 at 32: 25.2 gives 23 * 6.8 / 7 = 22.3 degrees, or
    // 0.0621.
    float difference, corrected;
  } hues[] = {{0.06f, 0.06f}, {0.064f, 0.06388889f}, {0.07f, 0.0621f}, {0.1f, 0}};
  for (const auto& c : hues) {
    const Hsv delta = ParamAdaptiveForConsistentHSV({0.55f + c.difference, 0.3f, 0.8f}, {0.55f, 0.4f, 0.7f});
    EXPECT_NEAR(delta.h, c.corrected, 1e-4);
    // The differences of -0.1 in saturation and 0.1 in value are cut to their limits.
    EXPECT_NEAR(delta.s, -0.045f, 1e-6);
    EXPECT_NEAR(delta.v, 0.04f, 1e-6);
  }
  // A face's value of 0.66 is where the correction just starts, so nothing of it is left.
  const Hsv dark = ParamAdaptiveForConsistentHSV({0.6f, 0.3f, 0.66f}, {0.55f, 0.4f, 0.5f});
  EXPECT_EQ(dark.h + dark.s + dark.v, 0);

  SkinConsistencyLabParam lab = {.fDeltaL = 30, .fDeltaA = -7, .fDeltaB = 8};
  ParamAdaptiveForConsistentLab(lab);
  // A lack of 30 is cut to 20 and multiplied by 0.12 + 0.00095 * 10 * 10 = 0.215, which gives 4.3.
  // For a, 7 lies on the plateau of 5 and keeps its sign; for b, 8 is halfway down from 4 to 0.
  EXPECT_NEAR(lab.fDeltaL, 4.3, 0.01);
  EXPECT_NEAR(lab.fDeltaA, -5, 0.01);
  EXPECT_NEAR(lab.fDeltaB, 2, 0.01);
}

TEST(BodyTuning, movesTheNecksColour) {
  GuardedBlock<uint8_t> mask(2, 1);
  mask.at(0, 0) = 255;
  mask.at(1, 0) = 0;
  const Hsv neck = {0.55f, 0.35f, 0.6f};
  float h[] = {neck.h, neck.h}, s[] = {neck.s, neck.s}, v[] = {neck.v, neck.v};
  const HsvPlanes pixels = {{h, 2, 1, 2}, {s, 2, 1, 2}, {v, 2, 1, 2}};
  TurnSkinConsistency_opt({.neck = neck, .delta = {0.02f, -0.03f, 0.04f}},
                          {.width = 2, .frameWidth = 2, .frameHeight = 1}, *mask.get(), pixels);
  EXPECT_NEAR(h[0], 0.561953, 1e-5);
  // Saturation gets 0.65 of its delta at the neck: 0.35 - 0.0195 * 255 / 256 = 0.330576. Value
  // gets all of its 0.04.
  EXPECT_NEAR(s[0], 0.330576, 1e-5);
  EXPECT_NEAR(v[0], 0.639844, 1e-5);
  EXPECT_EQ(h[1], neck.h);
  EXPECT_EQ(s[1], neck.s);
  EXPECT_EQ(v[1], neck.v);
}

TEST(NeckColor, isMeasuredWhereItShows) {
  // A neck of one colour, half of it in deep shadow.
  constexpr int kWidth = 64, kHeight = 32;
  testing::GuardedImage image(kPixelNV21, kWidth, kHeight);
  GuardedBlock<uint8_t> neck(32, 16);
  fillPlane(neck.plane(), 0);
  // Mask columns from 8 on are image columns from 16 on, so the first colour painted lies outside
  // the neck.
  fillPlane(neck.plane().part(8, 0, 24, 16), 255);
  // Takes V before U, as NV21 stores them. The left edge must be even, or the pairs would be
  // written the wrong way round.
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
  // The shadow fills 28 of the neck's 48 columns, so the median luma would be 30 if it counted.
  paint(36, kWidth, 30, 128, 128);

  SkinConsistencyHSVParam hsv;
  ASSERT_TRUE(GetParamForConsistentHSV(*image, *neck.get(), {0.56f, 0.2f, 0.9f}, hsv).ok());
  float b, g, r, h, s, v;
  // Takes U before V, unlike paint. The same conversions as in the measurement allow exact
  // comparison below.
  yuv2bgr(&b, &g, &r, 170, 110, 150);
  bgr2hsv(&h, &s, &v, b, g, r, 0.5f);
  EXPECT_EQ(hsv.neck.h, h);
  EXPECT_EQ(hsv.neck.s, s);
  EXPECT_EQ(hsv.neck.v, v);
  EXPECT_NE(hsv.delta.s, 0);

  // Paints the shadow over, so the whole neck has one colour and its median doesn't depend on
  // which lumas count.
  paint(36, kWidth, 170, 150, 110);
  float x, y, z, l, a, labB;
  rgb2xyz(&x, &y, &z, r, g, b);
  xyz2lab(&l, &a, &labB, x, y, z, 95.05f, 100, 108.9f);
  SkinConsistencyLabParam lab;
  // The differences of 2, -1 and 3 are small enough to be corrected in full, so they come back
  // unchanged.
  ASSERT_TRUE(GetParamForConsistentLab(*image, *neck.get(), l + 2, a - 1, labB + 3, lab).ok());
  EXPECT_EQ(lab.fNeckL, l);
  EXPECT_NEAR(lab.fDeltaL, 2, 0.001);
  EXPECT_NEAR(lab.fDeltaA, -1, 0.001);
  EXPECT_NEAR(lab.fDeltaB, 3, 0.001);

  // No pixel of the mask reaches 200 now, so there is no neck to measure.
  fillPlane(neck.plane(), 100);
  EXPECT_FALSE(GetParamForConsistentHSV(*image, *neck.get(), {0.56f, 0.2f, 0.9f}, hsv).ok());
}

class BodySkinOf : public ::testing::Test {
 protected:
  BodySkin find(testing::Portrait& portrait, const VBLK& skin, const VBLK& byColour) {
    BodySkin body;
    // A failure is recorded without ending the test, and the body is returned even then.
    EXPECT_TRUE(GetMskForConsistency(nullptr, testing::facesOf(portrait), portrait.rgb->i32Width,
                                     portrait.rgb->i32Height, skin, byColour, body)
                    .ok());
    return body;
  }
};

TEST_F(BodySkinOf, aPortraitIsItsNeckWithoutItsFace) {
  testing::Portrait portrait(401, 521);
  const auto at = [](const OwnedBlock& mask, int x, int y) { return int{plane(*mask).row(y)[x]}; };
  const struct {
    const char* place;
    int x, y;
    bool isBody, isNeck;
  } cases[] = {{"forehead", 200, 150, false, false}, {"cheek", 140, 280, false, false},
               {"chin", 200, 350, false, false},     {"below the chin", 200, 405, true, true},
               {"chest", 200, 470, true, false},     {"background", 20, 20, false, false},
               {"clothes", 60, 500, false, false}};
  // A mask of the whole person serves as well, with hair and clothes in it.
  for (const OwnedBlock* skin : {&portrait.skin, &portrait.person}) {
    const BodySkin body = find(portrait, **skin, *portrait.skin);
    for (const auto& c : cases) {
      SCOPED_TRACE(c.place);
      // The mask has soft edges, so a place counts as body only above 200.
      EXPECT_EQ(at(body.mask, c.x, c.y) > 200, c.isBody) << at(body.mask, c.x, c.y);
      EXPECT_EQ(at(body.neck, c.x, c.y) > 200, c.isNeck) << at(body.neck, c.x, c.y);
    }
    EXPECT_EQ(body.certainty, 1);
  }

  // A colour mask of 100 everywhere denies all skin, whatever its size.
  const OwnedBlock otherColour = testing::filledBlock(30, 20, 100);
  EXPECT_EQ(at(find(portrait, *portrait.skin, *otherColour).mask, 200, 470), 0);

  // Where hair counts as skin, nobody knows what else does.
  fillPlane(plane(*portrait.skin), 255);
  const BodySkin everywhere = find(portrait, *portrait.skin, *portrait.skin);
  EXPECT_EQ(everywhere.certainty, 0);
  // The face is widened before it is taken out, which clears column 82 but not column 40.
  EXPECT_LT(at(everywhere.mask, 82, 200), 50) << "the hair beside the face";
  EXPECT_GT(at(everywhere.mask, 40, 200), 200);
}

}  // namespace
}  // namespace kelo
