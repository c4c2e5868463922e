// The engine as its callers use it.
#include <gmock/gmock.h>

#include <limits>
#include <memory>

#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/testing/faces.h"
#include "kelo/color.h"
#include "kelo/skin_color.h"
#include "testing/failing_memory.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::facesOf;
using testing::GuardedImage;
using testing::Portrait;

// As a camera sees skin: with the eyes and lips in it.
const VBLK& skinOf(const Portrait& photo) {
  for (int y = 0; y < photo.skin->i32Height; ++y)
    for (int x = 0; x < photo.skin->i32Width; ++x) {
      uint8_t& skin = plane(*photo.skin).row(y)[x];
      // The maximum is written back into the portrait's own mask. A second call changes nothing
      // more, but whoever reads photo.skin after a measurement finds eyes and lips in it.
      skin = std::max({skin, plane(*photo.lips).row(y)[x], plane(*photo.eyes).row(y)[x]});
    }
  return *photo.skin;
}

// Holds a portrait and the parameters that correct() passes on. Tests change param between calls,
// and each later correct() goes by what it holds then.
class HsvEngine : public ::testing::Test {
 protected:
  using Handle = std::unique_ptr<SkinColorHandle, decltype(&OSCH_Release)>;
  static Handle create(bool isVideo) {
    SkinColorHandle* handle = nullptr;
    EXPECT_EQ(OSCH_Create(&handle, isVideo), kOk);
    return {handle, OSCH_Release};
  }

  // Returns the engine's code instead of checking it, so that tests can expect failures too.
  // Outlines and mask have to live until the call is over.
  int32_t measure(SkinColorHandle& handle, Portrait& photo) {
    const VOUTLINES outlines = photo.outlines();
    const VImage mask = VBlk2Img(&skinOf(photo));
    return OSCH_Preprocess(&handle, photo.nv21().get(), &outlines, &mask);
  }
  // Draws the portrait afresh, measures it and corrects the new picture in place. The caller gets
  // a picture of his own, and the check at the end finds writes beyond its planes.
  GuardedImage correct(SkinColorHandle& handle, Portrait& photo) {
    GuardedImage image = photo.nv21();
    EXPECT_EQ(measure(handle, photo), kOk);
    EXPECT_EQ(OSCH_RunSkinColor(&handle, image.get(), image.get(), &param), kOk);
    EXPECT_TRUE(image.intact());
    return image;
  }

  Portrait portrait = Portrait(402, 522);
  SkinColorParam param = kSkinColorDefaults;
};

struct Change {
  double luma = 0, chroma = 0;  // mean difference
};

// Where the mask is full and stays so for some pixels around.
Change changeWithin(const VBLK& mask, const VImage& before, const VImage& after) {
  Change change;
  int count = 0;
  // Distance kept from the mask's edge, where a softened mask corrects only in part. The loops
  // start and end this far inside, so that the looks to the four sides stay within the mask.
  constexpr int kInner = 6;
  for (int y = kInner; y < mask.i32Height - kInner; ++y)
    for (int x = kInner; x < mask.i32Width - kInner; ++x) {
      const auto full = [&](int dx, int dy) { return plane(mask).row(y + dy)[x + dx] == 255; };
      if (!full(0, 0) || !full(kInner, 0) || !full(-kInner, 0) || !full(0, kInner) || !full(0, -kInner)) continue;
      ++count;
      change.luma += std::abs(plane(after).row(y)[x] - plane(before).row(y)[x]);
      // Chroma has half the rows but as many bytes in a row, V and U in turn, so x runs over both
      // and the mean mixes them.
      change.chroma += std::abs(plane(after, 1).row(y / 2)[x] - plane(before, 1).row(y / 2)[x]);
    }
  // A mean over a handful of pixels would say little, and one over none would divide by zero.
  EXPECT_GT(count, 20);
  return {change.luma / count, change.chroma / count};
}

TEST_F(HsvEngine, movesSkinTowardsTheTargetAndNothingElse) {
  const Handle engine = create(false);
  GuardedImage before = portrait.nv21(), after = correct(*engine, portrait);
  SkinColorOutputParam found;
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
  // The bound is on chroma alone, while lips and hair below may hardly change in luma either.
  EXPECT_GT(changeWithin(*portrait.skin, *before, *after).chroma, 4);
  for (const VBLK* part : {portrait.lips.get(), portrait.hair.get()}) {
    const Change change = changeWithin(*part, *before, *after);
    EXPECT_LT(change.luma, 2);
    EXPECT_LT(change.chroma, 2);
  }
  // A pixel in the corner, far from the face, has to stay exactly as it was.
  EXPECT_EQ(plane(*after).row(5)[5], plane(*before).row(5)[5]);

  // What was corrected measures closer to the target.
  const VOUTLINES outlines = portrait.outlines();
  const VImage mask = VBlk2Img(&skinOf(portrait));
  // Measures the corrected picture on the same handle, which replaces the measurement before. That
  // is why the first result was read out earlier.
  ASSERT_EQ(OSCH_Preprocess(engine.get(), after.get(), &outlines, &mask), kOk);
  SkinColorOutputParam corrected;
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &corrected), kOk);
  // At least half of the way to the target must be gone, in hue and in saturation.
  EXPECT_LT(std::abs(corrected.fSkinH - param.fTargetH), std::abs(found.fSkinH - param.fTargetH) / 2);
  EXPECT_LT(std::abs(corrected.fSkinS - param.fTargetS), std::abs(found.fSkinS - param.fTargetS) / 2);
}

TEST_F(HsvEngine, forgetsThePhotoBefore) {
  Portrait other(300, 300, {{{80, 150}, 100}, {{220, 150}, 100}});
  const Handle used = create(false), fresh = create(false);
  const SkinColorParam wanted = param;
  // Fields that aren't named become zero, so this photo is corrected in hue alone, towards another
  // target than the next one.
  param = {.bEnabled = 1, .fTargetH = 0.6f, .fTargetS = 0.5f, .fTargetV = 0.9f, .iLevelH = 30};
  correct(*used, other);
  param = wanted;
  // The used handle measures the portrait while it still holds the other photo's parameters, the
  // fresh one with the defaults. The pictures agree because OSCH_RunSkinColor settles the levels
  // again from the samples.
  GuardedImage second = correct(*used, portrait), alone = correct(*fresh, portrait);
  EXPECT_TRUE(testing::samePixels(plane(*second), plane(*alone)));
  EXPECT_TRUE(testing::samePixels(plane(*second, 1), plane(*alone, 1)));

  GuardedImage black(kPixelNV21, 402, 522);
  black.fill(0, 0).fill(1, 128);
  const VOUTLINES outlines = portrait.outlines();
  // Black has no skin to measure and there is no mask to claim otherwise, so the measurement
  // fails.
  EXPECT_EQ(OSCH_Preprocess(used.get(), black.get(), &outlines, nullptr), -100);
  SkinColorOutputParam found;
  // The handle still has parameters from the runs before, so it answers, and the levels must be
  // those of the failed photo and not the portrait's.
  ASSERT_EQ(OSCH_GetOutputParam(used.get(), &found), kOk);
  EXPECT_EQ(found.stParam.iLevelH, 0);
  EXPECT_EQ(found.stParam.iLevelS, 0);
  // The failed measurement left no mask, and the portrait's was dropped when it began.
  EXPECT_EQ(OSCH_RunSkinColor(used.get(), black.get(), black.get(), &param), kNullArgument);
}

// Skin that is paler than the target has no blotches that would get too much of it.
TEST_F(HsvEngine, comparesSkinWithTheCallersTarget) {
  param.fTargetH = 0.56f;
  param.fTargetS = 0.5f;
  const Handle engine = create(false);
  // The fresh handle measures with the default target, so what is read out below shows that the
  // run compared the samples with the target of its own parameters.
  correct(*engine, portrait);
  SkinColorOutputParam found;
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
  EXPECT_LT(found.fRatioHighS, 0.02);
  EXPECT_GT(found.stParam.iLevelS, 80);
}

TEST_F(HsvEngine, goesAsFarAsItsLevelsSay) {
  const Handle engine = create(false);
  GuardedImage full = correct(*engine, portrait);
  param.iLevelH = param.iLevelS = param.iLevelV = 0;
  GuardedImage none = correct(*engine, portrait), before = portrait.nv21();
  // With levels of 0 a step of 1 is let through, which leaves room for rounding.
  EXPECT_LE(testing::largestDifference(plane(*none, 1), plane(*before, 1)), 1);
  EXPECT_GT(testing::largestDifference(plane(*full, 1), plane(*before, 1)), 5);
}

TEST_F(HsvEngine, tellsTheLevelsOfAPhotoBeforeItIsCorrected) {
  const Handle engine = create(false);
  // This run gives the handle its first parameters; without them OSCH_SetPreviewParam would refuse
  // the next ones.
  correct(*engine, portrait);
  param.iLevelH = 0;
  ASSERT_EQ(OSCH_SetPreviewParam(engine.get(), &param), kOk);
  // Preprocessing alone settles the levels by the parameters just set, with no second run. A
  // wanted level of 0 makes the product 0 whatever was measured, while saturation keeps its level.
  ASSERT_EQ(measure(*engine, portrait), kOk);
  SkinColorOutputParam found;
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
  EXPECT_EQ(found.stParam.iLevelH, 0);
  EXPECT_GT(found.stParam.iLevelS, 0);
}

TEST_F(HsvEngine, sparesSmallFacesWhereThatIsWanted) {
  Portrait small(1000, 1000, {{{500, 500}, 50}});
  const Handle engine = create(false);
  SkinColorOutputParam found;
  for (const int32_t byDistance : {0, 1}) {
    param.bEnableHsvDistanceAdjust = byDistance;
    correct(*engine, small);
    ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
    // With the adjustment on, the factor for the face's size is so low that the level, cut to a
    // whole number, comes to 0.
    EXPECT_EQ(found.stParam.iLevelS > 0, byDistance == 0) << found.stParam.iLevelS;
  }
}

TEST_F(HsvEngine, followsAPreviewSmoothly) {
  const Handle engine = create(true);
  ASSERT_EQ(OSCH_SetPreviewParam(engine.get(), &param), kOk);
  SkinColorOutputParam found = {}, before = {};
  for (int frame = 0; frame <= 60; ++frame) {
    ASSERT_EQ(measure(*engine, portrait), kOk);
    ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
    // The strength grows by 1/60 with each frame: none on the first, half at frame 30 and full at
    // frame 60.
    ASSERT_NEAR(found.fLevelFactor, frame / 60.0, 1e-6);
    if (frame > 0) {
      // From one frame to the next the hue may move by 2/256, about 0.0078. The first frame has
      // none before it to compare with.
      ASSERT_LE(std::abs(found.fSkinH - before.fSkinH), 0.1 * 20 / 256 + 1e-6);
    }
    before = found;
  }
  SkinColorParam moved = param;
  moved.iLevelH = 0;
  moved.iSkinContrastLevel = 100;
  ASSERT_EQ(OSCH_SetPreviewParam(engine.get(), &moved), kOk);
  ASSERT_EQ(measure(*engine, portrait), kOk);
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
  EXPECT_LT(found.stParam.iLevelH, before.stParam.iLevelH);
  // Though a level of 0 is wanted, a single frame takes away less than half of the level.
  EXPECT_GT(found.stParam.iLevelH, before.stParam.iLevelH / 2);
  // The parameters read out are those the preview has reached, 84 on its way to 100, and not yet
  // those it was given.
  EXPECT_EQ(found.stParam.iSkinContrastLevel, 84);

  // A preview accepts a frame without faces and mask, where a photo handle answers kInvalidValue.
  ASSERT_EQ(OSCH_Preprocess(engine.get(), portrait.nv21().get(), nullptr, nullptr), kOk);
  ASSERT_EQ(measure(*engine, portrait), kOk);
  ASSERT_EQ(OSCH_GetOutputParam(engine.get(), &found), kOk);
  EXPECT_LT(found.fLevelFactor, 1) << "one step back for a frame without faces";
}

TEST_F(HsvEngine, answersWhatItCannotDo) {
  const Handle engine = create(false);
  GuardedImage image = portrait.nv21(), small(kPixelNV21, 8, 8), gray(kPixelGray, 402, 522);
  const VOUTLINES outlines = portrait.outlines();
  VOUTLINES tooMany = outlines, tooFew = outlines;
  // Point counts that the engine turns down, each with an answer of its own: 121 gives 3 and 94
  // gives kInvalidValue.
  tooMany.iOutlineNumOneFace = 121;
  tooFew.iOutlineNumOneFace = 94;
  SkinColorHandle* handle = engine.get();
  // A new photo handle has no parameters yet that could be replaced.
  EXPECT_EQ(OSCH_SetPreviewParam(handle, &param), kNullArgument);
  EXPECT_EQ(OSCH_RunSkinColor(handle, image.get(), image.get(), &param), kNullArgument) << "nothing was measured";
  EXPECT_EQ(OSCH_Preprocess(handle, nullptr, &outlines, nullptr), kNullArgument);
  // Without faces and without a mask nothing says where the skin is.
  EXPECT_EQ(OSCH_Preprocess(handle, image.get(), nullptr, nullptr), kInvalidValue);
  EXPECT_EQ(OSCH_Preprocess(handle, image.get(), &tooMany, nullptr), 3);
  EXPECT_EQ(OSCH_Preprocess(handle, image.get(), &tooFew, nullptr), kInvalidValue);
  EXPECT_EQ(OSCH_Preprocess(handle, gray.get(), &outlines, nullptr), kFormatMismatch);
  ASSERT_EQ(OSCH_Preprocess(handle, image.get(), &outlines, nullptr), kOk);
  EXPECT_EQ(OSCH_RunSkinColor(handle, image.get(), small.get(), &param), kNullArgument);
  // The measurement two calls before had succeeded, but this failing one drops it before it looks
  // at the outlines.
  EXPECT_EQ(OSCH_Preprocess(handle, image.get(), &tooMany, nullptr), 3);
  EXPECT_EQ(OSCH_RunSkinColor(handle, image.get(), image.get(), &param), kNullArgument) << "only the photo before was";
  // The format is checked before the measurement is asked for, so this answer comes although
  // nothing is measured.
  EXPECT_EQ(OSCH_RunSkinColor(handle, gray.get(), gray.get(), &param), kFormatMismatch);
  EXPECT_EQ(OSCH_Release(nullptr), kOk);

  const Handle idle = create(true);  // not enabled yet
  EXPECT_EQ(OSCH_Preprocess(idle.get(), image.get(), &tooMany, nullptr), kOk);
}

TEST_F(HsvEngine, leavesAPhotoWholeWhenMemoryRunsOut) {
  Portrait small(200, 120, {{{50, 60}, 70}, {{150, 60}, 70}});
  GuardedImage before = small.nv21();
  const VOUTLINES outlines = small.outlines();
  for (const int32_t isVideo : {0, 1}) {
    // Done before memory is made to fail, so that what is drawn just once is there in each round.
    correct(*create(isVideo), small);  // draws the templates
    for (testing::FailingMemory memory; memory.nextRound();) {
      GuardedImage image = small.nv21();
      SkinColorHandle* engine = nullptr;
      // The picture is drawn before this, so failures hit the engine's calls alone. They stop at
      // the first error, whose code is the round's result.
      const int32_t result = memory.during([&] {
        int32_t status = OSCH_Create(&engine, isVideo);
        if (status == kOk && isVideo) status = OSCH_SetPreviewParam(engine, &param);
        // Without a mask the skin has to be found by colour, so the memory for that is put to the
        // test as well.
        if (status == kOk) status = OSCH_Preprocess(engine, image.get(), &outlines, nullptr);
        return status == kOk ? OSCH_RunSkinColor(engine, image.get(), image.get(), &param) : status;
      });
      EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
      if (memory.hasFailed()) {
        // Input and output are one image here, so a run that fails must do so before it changes a
        // pixel.
        EXPECT_TRUE(testing::samePixels(plane(*image), plane(*before)));
        EXPECT_TRUE(testing::samePixels(plane(*image, 1), plane(*before, 1)));
      }
      // The handle is null if its creation failed, which releasing accepts.
      OSCH_Release(engine);
    }
  }
}

TEST_F(HsvEngine, limitsLevelsAndTargets) {
  const Handle engine = create(false);
  constexpr int32_t kMost = std::numeric_limits<int32_t>::max(), kLeast = std::numeric_limits<int32_t>::min();
  GuardedImage full = correct(*engine, portrait);
  // Levels beyond the range must give the same picture as the defaults, and mustn't overflow on
  // the way.
  param.iLevelH = param.iLevelS = param.iLevelV = kMost;
  GuardedImage most = correct(*engine, portrait);
  EXPECT_TRUE(testing::samePixels(plane(*full, 1), plane(*most, 1)));
  param.iLevelH = param.iLevelS = param.iLevelV = param.iSkinContrastLevel = param.iBackgroundContrastLevel = kLeast;
  // For targets that are no numbers or infinite no colour is expected, just success and no write
  // outside the picture, which correct() checks.
  param.fTargetH = std::numeric_limits<float>::quiet_NaN();
  param.fTargetS = std::numeric_limits<float>::infinity();
  correct(*engine, portrait);
}

// Sizes whose quarter is odd or no whole number, and one that hardly has a quarter.
TEST_F(HsvEngine, correctsEveryRowOfEverySize) {
  // A mask of the frame's size lets 301 x 303 be measured at 300 x 302, as the measuring size is
  // made even.
  for (const auto& [width, height] :
       {std::pair(300, 306), std::pair(302, 300), std::pair(301, 303), std::pair(12, 10)}) {
    SCOPED_TRACE(::testing::Message() << width << " x " << height);
    GuardedImage image(kPixelNV21, width, height);
    // One colour everywhere under a full mask: each chroma pair must come out alike, so a row or
    // column that the correction skips shows up as different.
    image.fill(0, 170);
    for (int y = 0; y < height / 2; ++y)
      for (int x = 0; x < width / 2; ++x) {
        plane(*image, 1).row(y)[2 * x] = 155;
        plane(*image, 1).row(y)[2 * x + 1] = 108;
      }
    testing::GuardedBlock<uint8_t> mask(width, height);
    fillPlane(mask.plane(), 255);
    const VImage skin = VBlk2Img(mask.get());
    const Handle engine = create(false);
    // No outlines are given; for a photo the mask is enough.
    ASSERT_EQ(OSCH_Preprocess(engine.get(), image.get(), nullptr, &skin), kOk);
    ASSERT_EQ(OSCH_RunSkinColor(engine.get(), image.get(), image.get(), &param), kOk);
    const Plane chroma = plane(*image, 1);
    // Makes sure that something was corrected at all, or the comparison below would hold for an
    // untouched picture too.
    EXPECT_NE(chroma.row(0)[0], 155);
    for (int y = 0; y < height / 2; ++y)
      for (int x = 0; x < width / 2; ++x) ASSERT_EQ(chroma.row(y)[2 * x], chroma.row(0)[0]) << x << ", " << y;
    EXPECT_TRUE(image.intact());
  }
}

}  // namespace
}  // namespace kelo
