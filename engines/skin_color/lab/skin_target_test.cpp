/*
 * Checks how far the target colour moves from the skin's own towards the wanted one, and which
 * colours pass as plausible.
 */
#include "engines/skin_color/lab/skin_target.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

// Dark and bright skin look saturated with less chroma.
TEST(SkinTarget, isPartOfTheWayToTheWantedColour) {
  SkinColorParam wanted = {.fTargetH = 0.42f, .fTargetS = 0.27f, .iLevelH = 100};
  // At lightness 50 the wanted chroma is 27 and the skin's is 20, so a step of 7 - 49 / 15 = 3.73
  // leads to 23.73.
  const struct {
    float lightness, a, b;
  } cases[] = {{20, 12.6862f, 12.7292f}, {50, 16.7536f, 16.8104f}, {60, 15.5147f, 15.5673f}, {85, 12.7385f, 12.7817f}};
  LabFace face;
  for (const auto& c : cases) {
    face = {.skinL = c.lightness, .skinA = 12, .skinB = 16};
    setTarget(wanted, 0, face);
    EXPECT_NEAR(face.targetA, c.a, 1e-3) << c.lightness;
    EXPECT_NEAR(face.targetB, c.b, 1e-3) << c.lightness;
    EXPECT_TRUE(isPlausible(face));
  }

  // Without strength both steps are zero and the target is the skin's own colour.
  wanted.iLevelH = 0;
  setTarget(wanted, 0, face);
  EXPECT_NEAR(face.targetA, 12, 1e-4);
  EXPECT_NEAR(face.targetB, 16, 1e-4);

  face.skinA = 80;  // lit by a red lamp
  EXPECT_FALSE(isPlausible(face));
}

}  // namespace
}  // namespace kelo
