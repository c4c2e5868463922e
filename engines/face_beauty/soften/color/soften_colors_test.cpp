/*
 * Runs prepare() and process() of SoftenColors on a small drawn portrait and checks how they
 * change planes of one flat skin colour. Scene holds what both calls need: the measured skin, the
 * masks and a frame with one level of blotch removal. Its members build on each other, from
 * portrait to picture to beauty to frame, so the order in which they are declared matters. One
 * test makes memory run out in round after round, the other varies the weight of one mask.
 */
#include "engines/face_beauty/soften/color/soften_colors.h"

#include <gtest/gtest.h>

#include "engines/face_beauty/testing/frame.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/lab/measure.h"
#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::filledBlock;

// A small picture whose chroma level is worked on.
struct Scene {
  static constexpr int kWidth = 200, kHeight = 240, kLevel = 1;
  using Yuv = std::array<OwnedBlock, 3>;

  // Only one of the two measurements is made and linked, by the target's mode; the other pointer
  // stays null. `frame` refers to `beauty`, so it sees these pointers although they are set after
  // it was built.
  explicit Scene(const SkinColorParam& target) : portrait(kWidth, kHeight), picture(portrait), beauty(picture.get()) {
    picture.settings.skinColors[0] = target;
    const SkinScene skin = {*picture.image, picture.faces, maskOf(*portrait.skin)};
    const bool inLab = target.iSkinColorMode == 1;
    EXPECT_TRUE((inLab ? measureSkin(skin, picture.settings.skinColors, lab) : measureSkin(skin, target, hsv)).ok());
    beauty.skinColor = inLab ? nullptr : &hsv;
    beauty.skinColorLab = inLab ? &lab : nullptr;
    frame.param.deColorBlockRadius[kLevel] = 6;
    frame.param.deColorBlockLevel[kLevel] = 25;
    SkinMaskSet& masks = frame.masks;
    // All six masks show the same drawn skin, at the full size of the picture and not at that of
    // the level.
    for (OwnedBlock* mask :
         {&masks.people, &masks.skinByColor, &masks.color, &masks.colorByLuma, &masks.blotches, &masks.brighten}) {
      EXPECT_TRUE(mask->create(nullptr, kWidth, kHeight).ok());
      copyPlane<uint8_t>(plane(*portrait.skin), plane(**mask));
    }
  }

  static Yuv skinColoured() {
    return {filledBlock(kWidth / 2, kHeight / 2, 150), filledBlock(kWidth / 2, kHeight / 2, 110),
            filledBlock(kWidth / 2, kHeight / 2, 150)};
  }
  // Treats the whole level, 100 x 120 samples, as a single part. prepare() has to come first, and
  // its failure is returned as it is.
  Status correct(const Yuv& yuv) const {
    return guarded([&] {
      SoftenColors colors;
      KELO_RETURN_IF_ERROR(colors.prepare(frame));
      return colors.process(frame, kLevel, {.width = kWidth / 2, .frameWidth = kWidth / 2, .frameHeight = kHeight / 2},
                            {plane(*yuv[0]), plane(*yuv[1]), plane(*yuv[2])});
    });
  }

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
    // Looks at the middle sample. Had the first run changed nothing, the comparison below would
    // prove little.
    EXPECT_NE(plane(*whole[0]).row(Scene::kHeight / 4)[Scene::kWidth / 4], 150);
    for (testing::FailingMemory memory; memory.nextRound();) {
      const Scene::Yuv picture = Scene::skinColoured();
      const Status status = memory.during([&] { return scene.correct(picture); });
      // A round may still end well, but then its luma must equal that of the undisturbed run; a
      // status of success with half the work done would fail here.
      EXPECT_TRUE(status.ok() ? testing::samePixels(plane(*picture[0]), plane(*whole[0])) : status == Cause::kNoMemory);
    }
  }
}

// Large changes fade by their own size, however little of them the mask lets through.
TEST(SoftenColors, inHsvTheMaskWeighsTheFadedChange) {
  Scene scene({.bEnabled = 1, .fTargetH = 0.5f, .fTargetS = 0.1f, .fTargetV = 0.9f, .iLevelH = 100, .iLevelS = 100});
  scene.hsv.tune.levelH = scene.hsv.tune.levelS = 100;
  const auto change = [&](int weight) {
    fillPlane(plane(*scene.frame.masks.colorByLuma), static_cast<uint8_t>(weight));
    const Scene::Yuv yuv = Scene::skinColoured();
    EXPECT_TRUE(scene.correct(yuv).ok());
    // Both chroma planes count, each by its distance from the flat value it started with.
    const auto moved = [&](int i, int from) { return std::abs(plane(*yuv[i]).row(60)[50] - from); };
    return moved(1, 110) + moved(2, 150);
  };
  const int full = change(255);
  EXPECT_GT(full, 4);
  // 128 of 255 is about half, so half of the full change must remain, give or take 1 for rounding.
  // Weighing before fading would shrink the change first, and it would then fade by another
  // amount.
  EXPECT_NEAR(change(128), full / 2, 1);
  EXPECT_EQ(change(0), 0);
}

}  // namespace
}  // namespace kelo
