/*
 * Runs measureSkin on small portraits, and levelsFor on a hand-made HsvSkin. A portrait supplies
 * the frame, its faces and a skin mask; a test alters one of them, measures, and then checks
 * colour, levels or mask. Photos and previews go through the same call and differ by the scene's
 * isPreview.
 */
#include "engines/skin_color/hsv/measure.h"

#include <gtest/gtest.h>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/testing/faces.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::facesOf;
using testing::GuardedImage;
using testing::Portrait;

// At 230 the mask is below full weight, and its 300 by 300 differ from the frame's 402 by 522.
// Neither may weaken the result.
TEST(HsvMeasure, readsSoftMasksAsSkin) {
  Portrait portrait(402, 522);
  const OwnedBlock soft = testing::filledBlock(300, 300, 230);
  HsvSkin skin;
  ASSERT_TRUE(measureSkin({*portrait.nv21(), facesOf(portrait), maskOf(*soft)}, kSkinColorDefaults, skin).ok());
  EXPECT_EQ(skin.backLightZoom, 1);
  EXPECT_GT(skin.tune.levelH, 50);
}

// The given mask ends at the chin's row, so the neck 25 rows further down lies outside it. A photo
// must take it in nonetheless, a preview must not. The result may be smaller than the frame, hence
// the scaling of the point.
TEST(HsvMeasure, correctsAllThatHasTheColourOfSkinBesideTheGivenMask) {
  Portrait portrait(402, 522);
  const std::vector<Face> faces = facesOf(portrait);
  const Pixel chin = faces[0].points[kChin];
  const OwnedBlock face = testing::filledBlock(402, 522, 0);
  copyPlane<uint8_t>(plane(*portrait.skin).rows(0, chin.y), plane(*face).rows(0, chin.y));
  for (const bool isPreview : {false, true}) {
    HsvSkin skin;
    ASSERT_TRUE(measureSkin({*portrait.nv21(), faces, maskOf(*face), {}, isPreview}, kSkinColorDefaults, skin).ok());
    const int x = chin.x * skin.mask->i32Width / 402, y = (chin.y + 25) * skin.mask->i32Height / 522;
    const uint8_t neck = plane(*skin.mask).row(y)[x];
    EXPECT_EQ(neck > 128, !isPreview) << int{neck};
  }
}

// Colour and level must match exactly, so the face without points may not add a single sample.
// When it is the sole face, the call must fail.
TEST(HsvMeasure, passesOverAFaceWithoutAKnownOutline) {
  Portrait two(600, 300, {{{150, 150}, 120}, {{450, 150}, 120}});
  std::vector<Face> faces = facesOf(two);
  HsvSkin alone, beside;
  ASSERT_TRUE(measureSkin({*two.nv21(), {&faces[1], 1}, maskOf(*two.skin)}, kSkinColorDefaults, alone).ok());
  faces[0].setPoints({});
  ASSERT_TRUE(measureSkin({*two.nv21(), faces, maskOf(*two.skin)}, kSkinColorDefaults, beside).ok());
  EXPECT_EQ(beside.color.s, alone.color.s);
  EXPECT_EQ(beside.tune.levelS, alone.tune.levelS);
  EXPECT_GT(beside.tune.levelS, 50);
  EXPECT_FALSE(measureSkin({*two.nv21(), {faces.data(), 1}, maskOf(*two.skin)}, kSkinColorDefaults, beside).ok());
}

// One luma everywhere leaves the face no light and shade. The call still succeeds, but a zoom of 0
// takes the level down with it.
TEST(HsvMeasure, leavesVeiledFacesAlone) {
  Portrait portrait(402, 522);
  GuardedImage image = portrait.nv21();
  fillPlane(plane(*image), 150);
  HsvSkin skin;
  ASSERT_TRUE(measureSkin({*image, facesOf(portrait)}, kSkinColorDefaults, skin).ok());
  EXPECT_EQ(skin.backLightZoom, 0);
  EXPECT_EQ(skin.tune.levelH, 0);
}

// The skin already has the target's colour, so certainty alone lowers the level: 100 * 0.8 = 80.
// With the distance counted, sizeFactor halves that to 40.
TEST(HsvMeasure, doubtfulAndSmallFacesMoveLess) {
  const HsvSkin skin = {.color = {0.52f, 0.21f, 0.85f}, .sizeFactor = 0.5f, .certainty = 0.8f};
  SkinColorParam wanted = kSkinColorDefaults;
  for (const int32_t byDistance : {0, 1}) {
    wanted.bEnableHsvDistanceAdjust = byDistance;
    const Hsv levels = levelsFor(skin, wanted);
    for (const float level : {levels.h, levels.s, levels.v}) EXPECT_NEAR(level, byDistance ? 40 : 80, 0.01);
  }
}

}  // namespace
}  // namespace kelo
