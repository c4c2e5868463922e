/*
 * Checks that the caller's settings reach the right fields of the engine, and that a strong new
 * skin colour changes skin but hardly any hair. For the second, blond hair is blended into a
 * portrait, with a strand over the cheek, and the module is taken through begin, measure and
 * paint. The mean change is then compared between the masks of skin and hair.
 */
#include "fenx/beauty/basic_beauty.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>

#include "imagelib/outline/outline_record.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

TEST(EngineSettings, followTheFaces) {
  KeloFenxBeautyParams params = {.skinColorNum = 1, .skinConsistency = {1, 13, 14, 15}, .basicBeautyNum = 11};
  for (auto& levels : params.basicBeauty) levels = {.eyeShine = 30, .eyeClarity = 70, .irisShine = 20};
  // Consecutive numbers make a swapped field show. The targets 3, 4 and 5 come back as 0.03, 0.04
  // and 0.05, the others unchanged.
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
  // There is one colour only, and it takes at least two to set this.
  EXPECT_FALSE(settings.perFaceSkinColor);
}

// Blond hair has nearly the colour of skin, and some falls over a cheek.
TEST(BasicBeauty, newSkinColoursLeaveHairAlone) {
  constexpr int kSide = 1000;
  constexpr std::array kBlond = {190, 150, 110};
  testing::Portrait portrait(kSide, kSide);
  const Plane rgb = plane(*portrait.rgb), hair = plane(*portrait.hair), skin = plane(*portrait.skin);
  Vision vision;
  vision.faces.count = vision.wanted = readOutlines(portrait.outlines(), vision.faces.items);
  const Pixel eye = vision.faces.items[0].points[kLowerLids[0]];
  // A strip 60 wide and 160 high that starts 40 below a point of the lower lid and reaches 30 to
  // either side of it.
  const auto strand = [&](const Plane& mask) { return mask.part(eye.x - 30, eye.y + 40, 60, 160); };
  fillPlane(strand(hair), 255);
  // Without this the strand would count as skin and as hair at once, and the two limits at the end
  // would contradict each other.
  fillPlane(strand(skin), 0);
  for (int y = 0; y < kSide; ++y)
    for (int i = 0; i < 3 * kSide; ++i) {
      // Three samples make a pixel, so sample i belongs to pixel i / 3 and channel i % 3. The
      // mask's value is the share of blond: a first channel of 100 under a weight of 51 becomes
      // (100 * 204 + 190 * 51) / 255 = 118.
      const int weight = hair.row(y)[i / 3], value = rgb.row(y)[i];
      rgb.row(y)[i] = static_cast<uint8_t>((value * (255 - weight) + kBlond[i % 3] * weight) / 255);
    }
  // The basic levels all stay zero, but the one entry is needed: begin() turns down a frame
  // without any.
  KeloFenxBeautyParams wishes = {.skinColorNum = 1, .basicBeautyNum = 1};
  wishes.labSkinColor[0] = {.enabled = 1,
                            .skinColorMode = 1,
                            .targetH = 42,
                            .targetS = 27,
                            .targetV = 85,
                            .levelH = 100,
                            .levelS = 100,
                            .levelV = 100};
  oqe::MemAlloctor heap(nullptr, "test", "beauty");
  const std::unique_ptr<BeautyModule> beauty = BasicBeauty::make(nullptr);
  for (const OwnedBlock* named : {&portrait.hair, &portrait.person}) {  // a mask of hair may take all skin for some
    vision.masks[kSegBody] = {.pixels = VBlk2Img(portrait.person.get()), .subject = 255, .isFound = true};
    vision.masks[kSegHair] = {.pixels = VBlk2Img(named->get()), .subject = 255, .isFound = true};
    // Two equal copies: the module changes the first, and the second remains for comparison.
    testing::GuardedImage image = portrait.nv21(), before = portrait.nv21();
    Picture picture(*image, heap);
    FaceReconstruct reconstruct;
    MakeupLook look;
    PortraitFrame frame = {picture, vision, wishes, reconstruct, look};
    ASSERT_TRUE(beauty->begin(frame));
    ASSERT_TRUE(beauty->measure(frame).ok());
    ASSERT_TRUE(beauty->paint(frame).ok());

    // Adds the changes of luma and chroma where the mask is fully 255, leaving out soft edges.
    // Chroma has half the rows but as many bytes in each: pixel (10, 7) compares byte 10 of luma
    // row 7 and byte 10 of chroma row 3. A mask without such pixels gives 0.0 / 0, which is not a
    // number and fails both checks.
    const auto meanChange = [&](const Plane& where) {
      int sum = 0, count = 0;
      for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
          if (where.row(y)[x] < 255) continue;
          for (int i = 0; i < 2; ++i)
            sum += std::abs(plane(*image, i).row(y >> i)[x] - plane(*before, i).row(y >> i)[x]);
          ++count;
        }
      return static_cast<double>(sum) / count;
    };
    EXPECT_GT(meanChange(skin), 5);
    EXPECT_LT(meanChange(hair), 0.3);
  }
}

}  // namespace
}  // namespace kelo
