#include "engines/face_beauty/soften/parameters.h"

#include <gmock/gmock.h>

using namespace kelo;
using ::testing::ElementsAreArray;

namespace {

constexpr AdvancedSoftenParam kPlain = {};

// Of a frame with all pyramid levels.
SkinSoftenParam fused(int level, const AdvancedSoftenParam& advanced) {
  return softenParamOf(level, advanced, 4000, 3000);
}

TEST(SoftenParameters, goFromOneSetToTheNext) {
  using Levels = std::array<int32_t, 5>;
  constexpr Levels kNone = {};
  const struct {
    int level;
    Levels noise, soften, guide, colour;
    int light;
  } cases[] = {{0, {0, 70, 0, 0, 0}, kNone, kNone, kNone, 0},
               {30, {0, 70, 0, 0, 0}, {0, 12}, {2, 0, 30, 0, 18}, {0, 0, 0, 15, 15}, 60},
               {50, {0, 70, 0, 0, 0}, {0, 20}, {4, 0, 50, 0, 30}, {0, 0, 0, 25, 25}, 100},
               {60, {0, 74, 6, 14, 10}, {0, 16}, {21, 0, 40, 16, 24}, {0, 0, 0, 25, 25}, 100},
               {75, {0, 80, 15, 35, 25}, {0, 10}, {47, 0, 25, 40, 15}, {0, 0, 0, 25, 25}, 100},
               {100, {0, 90, 30, 70, 50}, kNone, {90, 0, 0, 80, 0}, {0, 0, 0, 25, 25}, 100},
               {110, {0, 90, 30, 70, 50}, kNone, {99, 0, 0, 88, 0}, {0, 0, 0, 25, 25}, 100},
               {150, {0, 90, 30, 70, 50}, kNone, {100, 0, 0, 100, 0}, {0, 0, 0, 25, 25}, 100}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    const SkinSoftenParam param = fused(c.level, kPlain);
    const auto levels = [](const auto& list) { return std::vector(list.begin(), list.begin() + 5); };
    EXPECT_THAT(levels(param.noiseLevel), ElementsAreArray(c.noise));
    EXPECT_THAT(levels(param.softenLevel), ElementsAreArray(c.soften));
    EXPECT_THAT(levels(param.guideLevel), ElementsAreArray(c.guide));
    EXPECT_THAT(levels(param.deColorBlockLevel), ElementsAreArray(c.colour));
    EXPECT_EQ(param.cfLevel[3], c.light);
  }
}

TEST(SoftenParameters, ofFramesWithoutTheFinestFiltersNeverFall) {
  for (const int side : {300, 600, 1000, 2000, 2800})
    for (int level = 10; level <= 150; level += 10) {
      SkinSoftenParam less = softenParamOf(level - 10, kPlain, side, side),
                      more = softenParamOf(level, kPlain, side, side);
      fitToFrame(less, side, side);
      fitToFrame(more, side, side);
      for (int i = 0; i < more.customPyramid; ++i) {
        EXPECT_GE(more.softenLevel[i], less.softenLevel[i]) << side << ", " << level;
        EXPECT_GE(more.guideLevel[i], less.guideLevel[i]) << side << ", " << level;
      }
    }
}

TEST(SoftenParameters, smallFramesLeaveTheFinestLevelsOut) {
  SkinSoftenParam full = fused(50, kPlain);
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
