/*
 * Pins down how a requested level turns into the strengths of each stage, and how these change
 * with the size of the frame. The table test calls softenParamOf and then fitToFrame with the same
 * size, the order that the feature uses too. The second test fits one full set of strengths to
 * several frames, and the third changes the advanced settings step by step. Index 0 of a list is
 * the finest pyramid level that is left, so on a smaller frame the same index stands for a coarser
 * level.
 */
#include "engines/face_beauty/soften/parameters.h"

#include <gtest/gtest.h>

#include <vector>

using namespace kelo;

namespace {

constexpr AdvancedSoftenParam kPlain = {};

// Of a frame with all pyramid levels.
SkinSoftenParam fused(int level, const AdvancedSoftenParam& advanced) {
  // The shorter side of 3000 is enough for five levels; the table below has the step down to four
  // between 2898 and 2896.
  return softenParamOf(level, advanced, 4000, 3000);
}

TEST(SoftenParameters, goFromOneSetToTheNextOnFramesOfEverySize) {
  using Strengths = std::vector<int>;  // from the finest pyramid level on
  // Strengths between two sets lie on a straight line: level 60 is a fifth of the way from 50 to
  // 100, so the second noise strength is 70 + (90 - 70) / 5 = 74. Above 100 the guide strengths
  // grow in proportion up to a limit of 100: 90 becomes 99 at level 110, and at 150 the limit
  // replaces 135. Frames with three or four pyramid levels go no further than the strengths of
  // level 75, as side 2896 at level 100 shows. Those with two use the full range again.
  const struct {
    int side, level;
    Strengths noise, soften, guide, colour;
  } cases[] = {{4000, 0, {0, 70, 0, 0, 0}, {0, 0, 0, 0, 0}, {0, 0, 0, 0, 0}, {0, 0, 0, 0, 0}},
               {4000, 30, {0, 70, 0, 0, 0}, {0, 12, 0, 0, 0}, {2, 0, 30, 0, 18}, {0, 0, 0, 15, 15}},
               {4000, 50, {0, 70, 0, 0, 0}, {0, 20, 0, 0, 0}, {4, 0, 50, 0, 30}, {0, 0, 0, 25, 25}},
               {4000, 60, {0, 74, 6, 14, 10}, {0, 16, 0, 0, 0}, {21, 0, 40, 16, 24}, {0, 0, 0, 25, 25}},
               {4000, 75, {0, 80, 15, 35, 25}, {0, 10, 0, 0, 0}, {47, 0, 25, 40, 15}, {0, 0, 0, 25, 25}},
               {4000, 100, {0, 90, 30, 70, 50}, {0, 0, 0, 0, 0}, {90, 0, 0, 80, 0}, {0, 0, 0, 25, 25}},
               {4000, 110, {0, 90, 30, 70, 50}, {0, 0, 0, 0, 0}, {99, 0, 0, 88, 0}, {0, 0, 0, 25, 25}},
               {4000, 150, {0, 90, 30, 70, 50}, {0, 0, 0, 0, 0}, {100, 0, 0, 100, 0}, {0, 0, 0, 25, 25}},
               {2898, 100, {0, 90, 30, 70, 50}, {0, 0, 0, 0, 0}, {90, 0, 0, 80, 0}, {0, 0, 0, 25, 25}},
               {2896, 100, {80, 15, 35, 25}, {10, 0, 0, 0}, {0, 25, 40, 15}, {0, 0, 25, 25}},
               {1450, 60, {74, 6, 14, 10}, {16, 0, 0, 0}, {0, 40, 16, 24}, {0, 0, 25, 25}},
               {1448, 60, {6, 14, 10}, {0, 0, 0}, {40, 16, 24}, {0, 0, 25}},
               {726, 150, {15, 35, 25}, {0, 0, 0}, {25, 40, 15}, {0, 0, 25}},
               {724, 100, {70, 50}, {0, 0}, {80, 0}, {25, 25}},
               {640, 150, {70, 50}, {0, 0}, {100, 0}, {25, 25}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.side << ", " << c.level);
    // The width is the shorter side, which decides how many pyramid levels remain.
    SkinSoftenParam param = softenParamOf(c.level, kPlain, c.side, c.side + 100);
    fitToFrame(param, c.side, c.side + 100);
    // Entries from customPyramid on are left out of the comparison.
    const auto used = [&](const auto& list) { return Strengths(list.begin(), list.begin() + param.customPyramid); };
    EXPECT_EQ(used(param.noiseLevel), c.noise);
    EXPECT_EQ(used(param.softenLevel), c.soften);
    EXPECT_EQ(used(param.guideLevel), c.guide);
    EXPECT_EQ(used(param.deColorBlockLevel), c.colour);
    EXPECT_EQ(param.cfLevel[3], c.level > 0 ? 100 : 0) << "light";
  }
}

TEST(SoftenParameters, smallFramesLeaveTheFinestLevelsOut) {
  SkinSoftenParam full = fused(50, kPlain);
  // Distinct numbers make the shift visible: with four levels left, index 0 has to hold 20.
  full.addtextureLevel = {10, 20, 30, 40, 50};
  const struct {
    int width, height, levels;
    bool hasTexture, hasColour;
  } cases[] = {{4000, 3000, 5, true, true},
               {2000, 2600, 4, true, true},
               {1920, 1080, 3, false, true},
               {724, 900, 2, false, false},
               {50, 50, 2, false, false}};
  for (const auto& c : cases) {
    SkinSoftenParam param = full;
    // Switched on beforehand, so that a false afterwards comes from fitToFrame. Texture needs four
    // levels, colour needs three.
    param.bUsingAddTexture = param.bUsingDeCoarseTex = true;
    fitToFrame(param, c.width, c.height);
    ASSERT_EQ(param.customPyramid, c.levels) << c.width;
    const int dropped = full.customPyramid - c.levels;
    for (int i = 0; i < c.levels; ++i) {
      EXPECT_EQ(param.guideLevel[i], full.guideLevel[i + dropped]) << c.width << ", " << i;
      EXPECT_EQ(param.addtextureLevel[i], full.addtextureLevel[i + dropped]) << c.width << ", " << i;
      EXPECT_EQ(param.cfLevel[i], full.cfLevel[i]) << "always on the same level";
    }
    EXPECT_EQ(param.bUsingAddTexture, c.hasTexture) << c.width;
    EXPECT_EQ(param.bUsingDeCoarseTex, c.hasTexture) << c.width;
    EXPECT_EQ(param.bSkinColorInSoften, c.hasColour) << c.width;
    EXPECT_EQ(param.bUsingDeColorBlock, c.hasColour) << c.width;
  }
}

// Without bEnAdvancedOption the other settings have no effect. Values out of range are treated in
// two ways: a soften level of 101 is ignored, so the 20 of level 50 returns, while a huge sharpen
// level is cut to 100.
TEST(SoftenParameters, advancedSettingsCountOnceSwitchedOn) {
  AdvancedSoftenParam advanced = {.bModifySoften = 1, .iSkinSoftMFreqLevel = 90, .bEnableGPUProcess = 1};
  EXPECT_EQ(fused(50, advanced).softenLevel[1], 20);
  EXPECT_FALSE(fused(50, advanced).bEnableGpuPro);
  advanced.bEnAdvancedOption = 1;
  EXPECT_EQ(fused(50, advanced).softenLevel[1], 90);
  EXPECT_TRUE(fused(50, advanced).bEnableGpuPro);
  advanced.iSkinSoftMFreqLevel = 101;
  EXPECT_EQ(fused(50, advanced).softenLevel[1], 20);
  advanced.iSharpenLevel = 2000000000;
  EXPECT_EQ(fused(50, advanced).sharpenLevel[1], 0) << "its own switch is off";
  advanced.bModifySharpen = 1;
  EXPECT_EQ(fused(50, advanced).sharpenLevel[1], 100);
}

}  // namespace
