#include "engines/face_beauty/soften/parameters.h"

#include <gtest/gtest.h>

#include <vector>

using namespace kelo;

namespace {

constexpr AdvancedSoftenParam kPlain = {};

// Of a frame with all pyramid levels.
SkinSoftenParam fused(int level, const AdvancedSoftenParam& advanced) {
  return softenParamOf(level, advanced, 4000, 3000);
}

using Strengths = std::vector<int>;  // of one filter, from the finest pyramid level on

Strengths between(const Strengths& middle, const Strengths& full, int level) {
  Strengths strengths;
  for (size_t i = 0; i < middle.size(); ++i)
    strengths.push_back(level < 50    ? middle[i] * level / 50
                        : level < 100 ? ((100 - level) * middle[i] + (level - 50) * full[i]) / 50
                                      : full[i]);
  return strengths;
}

TEST(SoftenParameters, goFromOneSetToTheNextOnFramesOfEverySize) {
  const struct {
    int side, dropped, highest;
  } frames[] = {{640, 3, 150}, {724, 3, 150}, {726, 2, 75},   {1448, 2, 75},
                {1450, 1, 75}, {2896, 1, 75}, {2898, 0, 150}, {4000, 0, 150}};
  for (const auto& [side, dropped, highest] : frames)
    for (int asked = 0; asked <= 160; asked += 5) {
      SCOPED_TRACE(testing::Message() << side << ", " << asked);
      SkinSoftenParam param = softenParamOf(asked, kPlain, side, side + 100);
      fitToFrame(param, side, side + 100);
      const auto expect = [&, dropped = dropped](const auto& list, const Strengths& all) {
        const Strengths left(all.begin() + dropped, all.end());
        EXPECT_EQ(Strengths(list.begin(), list.begin() + left.size()), left);
      };
      const int level = std::min(asked, highest), beyond = std::max(level, 100);
      const Strengths fullGuide = {std::min(90 * beyond / 100, 100), 0, 0, std::min(80 * beyond / 100, 100), 0};
      const Strengths colour = {0, 0, 0, dropped == 2 ? 0 : 25, 25};
      expect(param.noiseLevel, between({0, 70, 0, 0, 0}, {0, 90, 30, 70, 50}, std::max(level, 50)));
      expect(param.softenLevel, between({0, 20, 0, 0, 0}, {0, 0, 0, 0, 0}, level));
      expect(param.guideLevel, between({4, 0, 50, 0, 30}, fullGuide, level));
      expect(param.deColorBlockLevel, between(colour, colour, level));
      EXPECT_EQ(param.cfLevel[3], asked > 0 ? 100 : 0) << "light";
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
