#include <gmock/gmock.h>

#include "engines/skin_color/consistency/body_skin.h"
#include "engines/skin_color/consistency/body_tuning.h"
#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

TEST(NeckColor, correctsSmallDifferencesInFull) {
  const struct {
    float difference, corrected;
  } hues[] = {{0.06f, 0.06f}, {0.064f, 0.06388889f}, {0.07f, 0.0621f}, {0.1f, 0}};
  for (const auto& c : hues) {
    const Hsv delta = ParamAdaptiveForConsistentHSV({0.55f + c.difference, 0.3f, 0.8f}, {0.55f, 0.4f, 0.7f});
    EXPECT_NEAR(delta.h, c.corrected, 1e-4);
    EXPECT_NEAR(delta.s, -0.045f, 1e-6);
    EXPECT_NEAR(delta.v, 0.04f, 1e-6);
  }
  const Hsv dark = ParamAdaptiveForConsistentHSV({0.6f, 0.3f, 0.66f}, {0.55f, 0.4f, 0.5f});
  EXPECT_EQ(dark.h + dark.s + dark.v, 0);

  SkinConsistencyLabParam lab = {.fDeltaL = 30, .fDeltaA = -7, .fDeltaB = 8};
  ParamAdaptiveForConsistentLab(lab);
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
  EXPECT_NEAR(s[0], 0.330576, 1e-5);
  EXPECT_NEAR(v[0], 0.639844, 1e-5);
  EXPECT_EQ(h[1], neck.h);
  EXPECT_EQ(s[1], neck.s);
  EXPECT_EQ(v[1], neck.v);
}

class BodySkinOf : public ::testing::Test {
 protected:
  BodySkin find(testing::Portrait& portrait) {
    std::vector<Face> faces(FB_MAX_FACES);
    faces.resize(static_cast<size_t>(readOutlines(portrait.outlines(), faces)));
    BodySkin body;
    EXPECT_TRUE(GetMskForConsistency(nullptr, faces, portrait.rgb->i32Width, portrait.rgb->i32Height, *portrait.skin,
                                     *portrait.skin, body)
                    .ok());
    return body;
  }
};

TEST_F(BodySkinOf, aPortraitIsItsNeckWithoutItsFace) {
  testing::Portrait portrait(401, 521);
  const BodySkin body = find(portrait);
  const auto at = [](const OwnedBlock& mask, int x, int y) { return int{plane(*mask).row(y)[x]}; };
  const struct {
    const char* place;
    int x, y;
    bool isBody, isNeck;
  } cases[] = {{"forehead", 200, 150, false, false}, {"cheek", 140, 280, false, false},
               {"chin", 200, 350, false, false},     {"below the chin", 200, 405, true, true},
               {"chest", 200, 470, true, false},     {"background", 20, 20, false, false},
               {"clothes", 60, 500, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.place);
    EXPECT_EQ(at(body.mask, c.x, c.y) > 200, c.isBody) << at(body.mask, c.x, c.y);
    EXPECT_EQ(at(body.neck, c.x, c.y) > 200, c.isNeck) << at(body.neck, c.x, c.y);
  }
  EXPECT_EQ(body.certainty, 1);

  // Where hair counts as skin, nobody knows what else does.
  fillPlane(plane(*portrait.skin), 255);
  EXPECT_EQ(find(portrait).certainty, 0);
}

}  // namespace
}  // namespace kelo
