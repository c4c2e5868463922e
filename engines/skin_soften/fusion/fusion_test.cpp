/*
 * Checks the fusion on drawn portraits, first with single faces handed straight to fuseFaces, then
 * through the whole soften feature with a network engine. Scene prepares the frame, its masks and
 * a picture cut from the frame itself, so each difference in the result stems from the change put
 * into that picture.
 */
#include "engines/skin_soften/fusion/fusion.h"

#include <gtest/gtest.h>

#include "engines/ai_skin/test_models.h"
#include "engines/face_beauty/common/test_frame.h"
#include "engines/skin_soften/masks/skin_masks.h"
#include "engines/skin_soften/soften_feature.h"
#include "kelo/ai_skin.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;
using testing::TestModels;

// A frame whose masks stand, and a picture of its face in which everything is `change` brighter.
struct Scene {
  // Soften level 60 over fusion level 30 is 2, cut to 1, so the fusion runs at full strength. The
  // masks must be made before fuseFaces, which reads and lowers them.
  explicit Scene(Portrait& portrait, int change)
      : test(portrait),
        beauty{.image = *test.image,
               .faces = test.faces,
               .settings = &test.settings,
               .mattedSkin = portrait.person.get(),
               .findings = &test.findings},
        frame{.beauty = beauty, .param = {.customPyramid = 3}, .masks = {}, .curves = {}},
        picture(kPixelNV21, 500, 500, 0) {
    frame.param.noiseLut.fill(255);
    frame.param.faceSoftenLevel.fill(60);
    frame.param.faceFullFusionLevel.fill(30);
    EXPECT_TRUE(makeSkinMasks(frame).ok());
    const VImage part = imagePart(*test.image, face.rect.left, face.rect.top, 500, 500);
    copyPlanes(part, *picture);
    for (int y = 0; y < 500; ++y)
      for (int x = 0; x < 500; ++x) {
        // Neighbouring pixels move in opposite directions, so the mean luma hardly shifts and
        // alignLight has next to nothing to take back.
        uint8_t& luma = plane(*picture).row(y)[x];
        luma = static_cast<uint8_t>(std::clamp(luma + ((x + y) % 2 ? change : -change), 0, 255));
      }
    face.skin = picture.get();
  }

  int largestChange() {
    int largest = 0;
    for (int y = 0; y < test.image->i32Height; ++y)
      for (int x = 0; x < test.image->i32Width; ++x) largest = std::max(largest, std::abs(test.change(x, y)));
    return largest;
  }

  // The order of the members matters: beauty is built from test, and frame from beauty.
  TestFrame test;
  BeautyFrame beauty;
  SoftenFrame frame;
  RetouchedFace face = {.rect = {50, 100, 550, 600}};
  testing::GuardedImage picture;
};

TEST(Fusion, bringsSkinBackAndLeavesTheRest) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 10);
  const auto& points = scene.test.faces[0].points;
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  EXPECT_GE(std::abs(scene.test.change(points[41].x, points[66].y)), 7) << "a cheek";
  EXPECT_EQ(scene.test.change(points[96].x, points[96].y), 0) << "an eye";
  // Row 101 is the second row of the part. If the whole part is fused, the fade is 50 pixels long,
  // t is 1.5 / 50 = 0.03 and the mask's 255 * 0.0026 is cut to 0.
  for (int x = 0; x < 600; ++x) ASSERT_EQ(scene.test.change(x, 101), 0) << "the picture's edge";
}

TEST(Fusion, anUnchangedPictureChangesNothing) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  ASSERT_TRUE(fuseFaces(scene.frame, {&scene.face, 1}).ok());
  EXPECT_EQ(scene.largestChange(), 0);
}

TEST(Fusion, picturesOfSomethingElseAreRefused) {
  Portrait portrait(600, 700);
  Scene scene(portrait, 0);
  fillPlane(plane(*scene.picture), 20);
  EXPECT_EQ(fuseFaces(scene.frame, {&scene.face, 1}), Status(Cause::kMismatch));
  EXPECT_EQ(scene.largestChange(), 0);

  FBGtrParam param = {.bEnable = 1, .nFace = 5};
  for (int i = 0; i < 5; ++i) param.rtFaces[i] = scene.face.rect, param.imgGtr[i] = *scene.picture;
  // Each entry but the first breaks one rule: the format, the index of the face, the right edge
  // beyond the frame, and an odd left edge. One usable face is left.
  param.imgGtr[1].u32PixelArrayFormat = kPixelGray;
  param.sortID[2] = 7;
  param.rtFaces[3].right = 9000;
  param.rtFaces[4].left = 51;
  EXPECT_EQ(usableFaces(param, *scene.test.image, scene.test.faces).size(), 1u);
}

TEST(Fusion, theNetworksSkinComesBackAndItsEngineGoes) {
  const TestModels models;
  Portrait portrait(1100, 1200);
  TestFrame test(portrait);
  test.skin = portrait.person.get();
  test.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 60});
  AISkinEngine* engine = nullptr;
  ASSERT_EQ(keloAISkinCreateEngine(&engine), 0);
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  const AISkinParam param = {1, 1, 1, {models.path()}, 0};
  ASSERT_EQ(keloAISkinSetParam(&faces, &outlines, nullptr, test.image.get(), &param, engine), 0);
  ASSERT_EQ(keloAISkinProcess(test.image.get(), engine), 0);
  test.settings.aiSkin = &engine;
  EXPECT_TRUE(test.run(kSoftenFeature).ok());
  // The feature gets the address of the engine's pointer and has to leave it null.
  EXPECT_EQ(engine, nullptr);

  TestFrame without(portrait);
  without.skin = portrait.person.get();
  without.settings.faces = test.settings.faces;
  EXPECT_TRUE(without.run(kSoftenFeature).ok());
  int differing = 0;
  for (int y = 0; y < 1200; ++y)
    for (int x = 0; x < 1100; ++x) differing += plane(*test.image).row(y)[x] != plane(*without.image).row(y)[x];
  // The second frame has the same levels but no engine, so the differing pixels show what the
  // network adds. The bound is about 1.5 percent of the 1,320,000 luma pixels.
  EXPECT_GT(differing, 20000);
}

}  // namespace
}  // namespace kelo
