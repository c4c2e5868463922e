/*
 * Tests the measuring and removal of flare, the shift of body colour in Lab, the factor for pale
 * surroundings, and the whole correction by SoftenColors. The first four tests use flat or tiny
 * pictures with known results. The last two go through Scene, which measures a portrait's skin,
 * fills the masks and calls prepare before process on a fresh SoftenColors.
 */
#include <gtest/gtest.h>

#include "engines/face_beauty/common/test_frame.h"
#include "engines/face_beauty/soften/color/blotches.h"
#include "engines/face_beauty/soften/color/body_in_lab.h"
#include "engines/face_beauty/soften/color/flare.h"
#include "engines/face_beauty/soften/color/skin_outside.h"
#include "engines/face_beauty/soften/color/soften_colors.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/lab/measure.h"
#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

// With chroma at 128 a pixel is grey, so equal strengths for red, green and blue must leave u and
// v where they are.
struct Gray {
  explicit Gray(int value)
      : y(filledBlock(8, 8, static_cast<uint8_t>(value))), u(filledBlock(8, 8, 128)), v(filledBlock(8, 8, 128)) {}
  YuvPlanes planes() const { return {plane(*y), plane(*u), plane(*v)}; }
  OwnedBlock y, u, v;
};

TEST(Flare, removalDarkensShadowsAndKeepsWhite) {
  const Flare strong = {64, 64, 64, 64};
  // Both ends stay, and dark values lose most: 64 falls by 30, 224 by 2.
  const std::pair<int, int> known[] = {{0, 0}, {64, 34}, {128, 114}, {224, 222}, {255, 255}};
  for (const auto& [value, wanted] : known) {
    const Gray gray(value);
    flareRemove_opt(strong, gray.planes());
    EXPECT_EQ(gray.planes().y.row(3)[3], wanted);
    EXPECT_EQ(gray.planes().u.row(3)[3], 128);
  }
}

TEST(Flare, isWhatTheDarkestTonesLack) {
  testing::GuardedImage veiled(kPixelNV21, 600, 400);
  fillPlane(plane(*veiled), 128);
  fillPlane(plane(*veiled, 1), 128);
  const Flare flare = OZKCSS_FlarePreStat(*veiled);
  // An even 128 has no darker tone in it, so nearly all of it counts as veil.
  EXPECT_NEAR(flare.strength, 120, 1);
  EXPECT_EQ(flare.red, flare.blue);

  // Some true black tells that there is none, whatever tones follow.
  for (int y = 0; y < 400; ++y)
    std::fill_n(plane(*veiled).row(y), 600, static_cast<uint8_t>(std::min(60 + y / 2, 255)));
  EXPECT_GT(OZKCSS_FlarePreStat(*veiled).strength, 40);
  // 20 of 400 rows make 5 % of the frame black.
  for (int y = 0; y < 20; ++y) std::fill_n(plane(*veiled).row(y), 600, uint8_t{0});
  EXPECT_EQ(OZKCSS_FlarePreStat(*veiled).strength, 0);
}

TEST(BodyInLab, followsTheFaceButBlackAndWhiteStay) {
  OwnedBlockF32 blocks[3];
  for (OwnedBlockF32& block : blocks) ASSERT_TRUE(block.create(nullptr, 4, 1).ok());
  const LabPlanes lab = {planeOf<float>(*blocks[0]), planeOf<float>(*blocks[1]), planeOf<float>(*blocks[2])};
  // Black, a mid tone, white, and the mid tone again where the mask is cleared below.
  const float lightness[] = {0, 50, 100, 50}, red[] = {0, 30, 1, 30};
  for (int x = 0; x < 4; ++x) lab.l.row(0)[x] = lightness[x], lab.a.row(0)[x] = red[x], lab.b.row(0)[x] = 0;
  const OwnedBlock mask = filledBlock(4, 1, 255);
  plane(*mask).row(0)[3] = 0;
  TurnSkinConsistencyLAB_opt({50, 10, 4, 4}, {.width = 4, .frameWidth = 4, .frameHeight = 1}, *mask, lab);
  EXPECT_NEAR(lab.l.row(0)[1], 60, 0.01f);
  EXPECT_NEAR(lab.a.row(0)[1], 34, 0.01f);
  EXPECT_NEAR(lab.b.row(0)[1], 0, 0.01f) << "greys stay grey";
  EXPECT_NEAR(lab.l.row(0)[0], 0, 0.01f);
  EXPECT_NEAR(lab.l.row(0)[2], 100, 0.01f);
  EXPECT_EQ(lab.l.row(0)[3], 50);
}

TEST(SkinOutside, paleWallsTakeColourOffTheSkin) {
  // The first case has too little beside the faces and the second too much saturation, so both
  // give 1. The third lies between known points of both curves: 0.65 times about 0.717.
  EXPECT_EQ(zoomForSkinOutside(0.5f, 0.1f), 1);
  EXPECT_EQ(zoomForSkinOutside(0.9f, 0.25f), 1);
  EXPECT_NEAR(zoomForSkinOutside(0.76f, 0.16f), 0.466f, 0.001f);

  constexpr int kWidth = 600, kHeight = 400;
  testing::Portrait portrait(kWidth, kHeight, {{{120, 200}, 100}});
  testing::TestFrame frame(portrait);
  const auto share = [&](int luma, int u, int v) {
    fillPlane(plane(*frame.image), static_cast<uint8_t>(luma));
    for (int y = 0; y < kHeight / 2; ++y)
      for (int x = 0; x < kWidth; ++x) plane(*frame.image, 1).row(y)[x] = static_cast<uint8_t>(x % 2 == 0 ? v : u);
    // Starts at 0, so the 1 expected for skin has to be written by the call.
    float zoom = 0;
    EXPECT_TRUE(UpdateZoomForHSVMskOutface(*frame.image, frame.faces, *filledBlock(150, 100, 255), zoom).ok());
    return zoom;
  };
  EXPECT_LT(share(200, 122, 132), 0.5f) << "a pale wall";
  EXPECT_EQ(share(150, 105, 155), 1) << "skin";
}

// A small picture whose chroma level is worked on.
struct Scene {
  static constexpr int kWidth = 200, kHeight = 240, kLevel = 1;
  using Yuv = std::array<OwnedBlock, 3>;

  explicit Scene(const SkinColorParam& target)
      : portrait(kWidth, kHeight),
        picture(portrait),
        beauty{.image = *picture.image, .faces = picture.faces, .settings = &picture.settings} {
    // The target has to be in the settings before the skin is measured, since the Lab measurement
    // reads it from there.
    picture.settings.skinColors[0] = target;
    const SkinScene skin = {*picture.image, picture.faces, maskOf(*portrait.skin)};
    const bool inLab = target.iSkinColorMode == 1;
    EXPECT_TRUE((inLab ? measureSkin(skin, picture.settings.skinColors, lab) : measureSkin(skin, target, hsv)).ok());
    // These point into the scene itself, so it has to stay in place while it is used.
    beauty.skinColor = inLab ? nullptr : &hsv;
    beauty.skinColorLab = inLab ? &lab : nullptr;
    frame.param.deColorBlockRadius[kLevel] = 6;
    frame.param.deColorBlockLevel[kLevel] = 25;
    // Each mask is a copy of the portrait's skin, so none of them holds back what another lets
    // through.
    SkinMaskSet& masks = frame.masks;
    for (OwnedBlock* mask : {&masks.mskSkinSeg, &masks.mskSkinBayes, &masks.mskSkinColor, &masks.mskSkinColorL,
                             &masks.mskDecolor, &masks.mskBrighten}) {
      EXPECT_TRUE(mask->create(nullptr, kWidth, kHeight).ok());
      copyPlane<uint8_t>(plane(*portrait.skin), plane(**mask));
    }
  }

  static Yuv skinColoured() {
    return {filledBlock(kWidth / 2, kHeight / 2, 150), filledBlock(kWidth / 2, kHeight / 2, 110),
            filledBlock(kWidth / 2, kHeight / 2, 150)};
  }
  Status correct(const Yuv& yuv) const {
    return guarded([&] {
      // A new object for each run, since prepare adds to its state and would carry one run over
      // into the next.
      SoftenColors colors;
      KELO_RETURN_IF_ERROR(colors.prepare(frame));
      return colors.process(frame, kLevel, {.width = kWidth / 2, .frameWidth = kWidth / 2, .frameHeight = kHeight / 2},
                            {plane(*yuv[0]), plane(*yuv[1]), plane(*yuv[2])});
    });
  }

  // The order of these members matters: picture is built from portrait, beauty from picture, and
  // frame from beauty.
  testing::Portrait portrait;
  testing::TestFrame picture;
  HsvSkin hsv;
  LabSkin lab;
  BeautyFrame beauty;
  SoftenFrame frame = {.beauty = beauty, .param = {.customPyramid = kLevel + 1, .bUsingDeColorBlock = true}};
};

// With all that they can do: a target colour, consistency, flare and blotches.
TEST(SoftenColors, reportWhenMemoryRunsOut) {
  for (const SkinColorParam& target : {kSkinColorDefaults, kSkinColorLabDefaults}) {
    Scene scene(target);
    scene.picture.settings.skinConsistency = {1, 100, 100, 100};
    const Scene::Yuv whole = Scene::skinColoured();
    ASSERT_TRUE(scene.correct(whole).ok());
    // The centre pixel has to differ from its first value, or the comparison below would also hold
    // for runs that do nothing.
    EXPECT_NE(plane(*whole[0]).row(Scene::kHeight / 4)[Scene::kWidth / 4], 150);
    // Each round starts from a fresh picture. A run may still end well, but then its luma must
    // equal that of the undisturbed run; otherwise it must report the lack of memory.
    for (testing::FailingMemory memory; memory.nextRound();) {
      const Scene::Yuv picture = Scene::skinColoured();
      const Status status = memory.during([&] { return scene.correct(picture); });
      EXPECT_TRUE(status.ok() ? testing::samePixels(plane(*picture[0]), plane(*whole[0])) : status == Cause::kNoMemory);
    }
  }
}

// Large changes fade by their own size, however little of them the mask lets through.
TEST(SoftenColors, inHsvTheMaskWeighsTheFadedChange) {
  Scene scene({.bEnabled = 1, .fTargetH = 0.5f, .fTargetS = 0.1f, .fTargetV = 0.9f, .iLevelH = 100, .iLevelS = 100});
  scene.hsv.tune.levelH = scene.hsv.tune.levelS = 100;
  const auto change = [&](int weight) {
    // Just this mask differs between the calls, so a difference in their results comes from its
    // weight.
    fillPlane(plane(*scene.frame.masks.mskSkinColorL), static_cast<uint8_t>(weight));
    const Scene::Yuv yuv = Scene::skinColoured();
    EXPECT_TRUE(scene.correct(yuv).ok());
    const auto moved = [&](int i, int from) { return std::abs(plane(*yuv[i]).row(60)[50] - from); };
    return moved(1, 110) + moved(2, 150);
  };
  const int full = change(255);
  EXPECT_GT(full, 4);
  // The share that fades a change is chosen by the full change, before the weight counts, so 128
  // of 255 leaves about half. Weighing first could pick a larger share and leave more than that.
  EXPECT_NEAR(change(128), full / 2, 1);
  EXPECT_EQ(change(0), 0);
}

}  // namespace
}  // namespace kelo
