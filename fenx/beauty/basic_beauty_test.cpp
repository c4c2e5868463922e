#include "fenx/beauty/basic_beauty.h"

#include <gmock/gmock.h>

#include <array>

namespace kelo {
namespace {

using ::testing::ElementsAre;

TEST(EngineSettings, followTheFaces) {
  KeloFenxBeautyParams params = {.skinColorNum = 1, .skinConsistency = {1, 13, 14, 15}, .basicBeautyNum = 11};
  for (auto& levels : params.basicBeauty) levels = {.eyeShine = 30, .eyeClarity = 70, .irisShine = 20};
  params.labSkinColor[0] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
  const BeautySettings settings = engineSettings(params);
  EXPECT_EQ(settings.faces[7].bEnableEyeShine, 1);
  EXPECT_EQ(settings.faces[7].bEnableIrisShine, 1);
  EXPECT_EQ(settings.faces[7].iEyeShineLevel, 30);
  EXPECT_EQ(settings.faces[7].iEyeShineClarity, 70);
  EXPECT_EQ(settings.faces[7].iIrisShineLevel, 20);
  const SkinColorParam& color = settings.skinColors[0];
  EXPECT_THAT((std::array{color.fTargetH, color.fTargetS, color.fTargetV}), ElementsAre(0.03f, 0.04f, 0.05f));
  EXPECT_THAT((std::array{color.bEnabled, color.iSkinColorMode, color.iLevelH, color.iLevelS, color.iLevelV,
                          color.iSkinContrastLevel, color.iBackgroundContrastLevel, color.iSkinShadingLevel,
                          color.bEnableHsvDistanceAdjust}),
              ElementsAre(1, 2, 6, 7, 8, 9, 10, 11, 12));
  const SkinConsistencyParam& alike = settings.skinConsistency;
  EXPECT_THAT((std::array{alike.bEnabledSkinConsistency, alike.iConsistencyLevelH, alike.iConsistencyLevelS,
                          alike.iConsistencyLevelV}),
              ElementsAre(1, 13, 14, 15));
  EXPECT_FALSE(settings.perFaceSkinColor);
}

}  // namespace
}  // namespace kelo
