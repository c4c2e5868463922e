/*
 * Runs Dideze3D together with flat makeup on a synthetic portrait and compares the pictures before
 * and after. The fixture's paint does what the rounds do: all modules begin, then those with work
 * measure, and then they paint. Graphics and memory are made to fail on purpose, by an
 * eglCreateContext defined here and by the failing memory and processor of the test library. The
 * switch hasProcessor and the counter attempts are shared by the whole program, and since a
 * processor once found is remembered for good, the test that hides it has to run first.
 */
#include "fenx/beauty/dideze3d.h"

#include <dlfcn.h>
#include <gmock/gmock.h>

#include <optional>

#include "fenx/base/frame_steps.h"
#include "fenx/base/result.h"
#include "fenx/beauty/makeup.h"
#include "fenx/beauty/rezuruzazoda3r.h"
#include "gl_engines/framework/testing/failing_gpu.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/outline/outline_record.h"
#include "standins/calls/calls.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

// While false, eglCreateContext below refuses and counts.
static bool hasProcessor = true;
static int attempts = 0;  // to draw where there is none

// Defined in the program itself, this is found before the EGL library's function of the same name.
// RTLD_NEXT then leads on to the real one.
EGLContext eglCreateContext(EGLDisplay display, EGLConfig config, EGLContext shared, const EGLint* attributes) {
  if (hasProcessor)
    return reinterpret_cast<decltype(&eglCreateContext)>(dlsym(RTLD_NEXT, "eglCreateContext"))(display, config, shared,
                                                                                               attributes);
  ++attempts;
  return EGL_NO_CONTEXT;
}

namespace kelo {
namespace {

using ::testing::Contains;
using testing::GuardedImage;
using ::testing::Not;

constexpr int kWidth = 500, kHeight = 600;

// The members outlive a single paint, so engines, templates and heap carry over from one picture
// to the next within a test, as they do between frames.
class Dideze3DModuleTest : public ::testing::Test {
 protected:
  Dideze3DModuleTest() {
    // The number of outlines read is both the count of faces and the count wanted.
    vision_.faces.count = vision_.wanted = readOutlines(portrait_.outlines(), vision_.faces.items);
    vision_.masks[kSegSkin] = {.pixels = VBlk2Img(portrait_.skin.get()), .subject = 255, .isFound = true};
    wishes_.makeupNum = 1;
    // Templates for all kinds are given at once; which of them show is decided by the levels that
    // a test puts into wishes_.makeup.
    wishes_.makeupTemplate = {.lightLip3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightLip3D_satin.fmd",
                              .lightFaceWhole3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightFaceWhole3D_glow.fmd",
                              .lipBeauty = MAKEUP_SAMPLES "/kelo_fmTemplate_lipcolor_qise.fmd",
                              .eyelash3D = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelash3D_long.fmd",
                              .warp3D = MAKEUP_SAMPLES "/kelo_fmTemplate_warp3D_leaves.fmd"};
  }

  // Both kinds of makeup, as in the table of modules.
  GuardedImage paint() {
    GuardedImage image = portrait_.nv21();
    paint(*image);
    return image;
  }

  void paint(const VImage& image) {
    // Picture and portrait are made anew for each call, so that marks such as hasBrightenedEyes
    // start afresh.
    Picture picture(image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    std::vector<BeautyModule*> atWork;
    // Flat makeup goes first in each step, because Dideze3D measures with the levels that it has
    // found.
    for (BeautyModule* module : std::initializer_list<BeautyModule*>{&flat_, &*makeup_})
      if (module->begin(portrait)) atWork.push_back(module);
    areEyesBrightened_ = portrait.hasBrightenedEyes[0];  // which others want to know before they measure
    // Two loops and not one: all modules must have measured before the first of them paints.
    for (BeautyModule* module : atWork) EXPECT_TRUE(module->measure(portrait).ok());
    for (BeautyModule* module : atWork) EXPECT_TRUE(module->paint(portrait).ok());
  }

  // Around what differs.
  VRECT changeBetween(const VImage& a, const VImage& b) const {
    // Starts inside out, so that the first differing pixel sets all four sides. Differences at (3,
    // 5) and (7, 2) give {3, 2, 7, 5}, with both ends included; without any, right stays -1.
    VRECT box = {kWidth, kHeight, -1, -1};
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        if (plane(a).row(y)[x] != plane(b).row(y)[x])
          box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
    return box;
  }

  testing::Portrait portrait_{kWidth, kHeight};
  oqe::MemAlloctor heap_{nullptr, "test", "dideze3d"};
  FaceReconstruct reconstruct_;
  MakeupLook look_;
  Vision vision_;
  KeloFenxBeautyParams wishes_ = {};
  Makeup flat_{nullptr};
  // Optional so that a test can replace it by a fresh one without templates.
  std::optional<Dideze3D> makeup_{std::in_place, nullptr};
  bool areEyesBrightened_ = false;
};

// The first test here: once there was a graphics processor, nobody looks for it again.
TEST_F(Dideze3DModuleTest, aMissingGraphicsProcessorIsLookedForOnceAPhoto) {
  // Three faces want bright eyes, which shows that the search is made for the frame and not for
  // each face.
  vision_.faces.count = vision_.wanted = wishes_.makeupNum = 3;
  for (int i = 0; i < 3; ++i) wishes_.makeup[i].eyeBrighten = 100;
  GuardedImage image = portrait_.nv21();
  Picture picture(*image, heap_);
  for (int photo = 1; photo <= 3; ++photo) {
    // Photos 1 and 2 find no processor, photo 3 does.
    hasProcessor = photo == 3;
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    // Bright eyes are the only wish, so begin has work exactly when it can paint.
    EXPECT_EQ(makeup_->begin(portrait), hasProcessor);
    EXPECT_EQ(std::ranges::count(portrait.hasBrightenedEyes, true), hasProcessor ? 3 : 0);
    // Gives 1, 2 and 2: each of the first two photos tries once, and the third gets through to the
    // real function, which isn't counted.
    EXPECT_EQ(attempts, std::min(photo, 2));
  }
}

TEST_F(Dideze3DModuleTest, eachKindChangesItsPartOfTheFace) {
  const struct {
    const char* name;
    int32_t KeloFenxMakeup::*level;
    PointRange part;
    float margin;  // in widths of the part
  } kCases[] = {{"gloss", &KeloFenxMakeup::lightLip3D, kOuterLip, 0.05f},
                {"light", &KeloFenxMakeup::lightFaceWhole3D, kContour, 0.1f},
                {"lashes", &KeloFenxMakeup::eyelash3D, {kLeftEye.first, kRightEye.end}, 0.2f},
                {"artwork", &KeloFenxMakeup::warp3D, kContour, 0.2f},
                {"eyes", &KeloFenxMakeup::eyeBrighten, {kLeftEye.first, kRightEye.end}, 0.1f}};
  // Lip colour is in both pictures, so that flat makeup is at work in both and the difference
  // comes from the one level that is added.
  wishes_.makeup[0] = {.lipBeauty = 100};
  GuardedImage without = paint();
  EXPECT_FALSE(areEyesBrightened_);
  for (const auto& [name, level, part, margin] : kCases) {
    SCOPED_TRACE(name);
    wishes_.makeup[0] = {.lipBeauty = 100};
    wishes_.makeup[0].*level = 100;
    GuardedImage with = paint();
    EXPECT_EQ(areEyesBrightened_, level == &KeloFenxMakeup::eyeBrighten);
    const VRECT changed = changeBetween(*without, *with);
    // The change must stay within the part's own outline points and a margin around them. A mouth
    // 100 pixels wide with margin 0.05 leaves 5 pixels on each side.
    const VRECT box = boxOf(vision_.faces[0].outline().subspan(part.first, part.end - part.first));
    const auto room = static_cast<int>(margin * static_cast<float>(widthOf(box)));
    // Something must have changed at all; an empty box would have left = kWidth and right = -1.
    EXPECT_LT(changed.left, changed.right);
    EXPECT_GE(changed.left, box.left - room);
    EXPECT_GE(changed.top, box.top - room);
    EXPECT_LE(changed.right, box.right + room);
    EXPECT_LE(changed.bottom, box.bottom + room);
  }
}

TEST_F(Dideze3DModuleTest, artworkLiesOnHeadsOfItsOwn) {
  const auto heads = [&](const KeloFenxMakeup& wish) {
    wishes_.makeup[0] = wish;
    // Drops the calls that were noted before, so that those returned belong to this paint.
    standins::takeCalls();
    paint();
    return standins::takeCalls();
  };
  // Light takes the heads that all modules share, while artwork asks for whole faces with a
  // rebuild type of its own.
  EXPECT_THAT(heads({.lightFaceWhole3D = 100}), Not(Contains("ofraSetRebuildType 1")));
  EXPECT_THAT(heads({.warp3D = 100}), Contains("ofraSetRebuildType 1"));
}

// When flat makeup can't be fitted, nobody knows what suits the face.
TEST_F(Dideze3DModuleTest, levelsOfTheLastFrameDontCountForTheNext) {
  wishes_.makeup[0] = {.lightFaceWhole3D = 100};
  GuardedImage image = portrait_.nv21(), before = portrait_.nv21();
  // Leaves levels in makeup_ that would show in the next picture if measure kept them.
  EXPECT_FALSE(testing::samePicture(*paint(), *before));
  {
    // The same module works again, this time without flat makeup, so the portrait carries no
    // levels. It still begins, since the wish for light is there, but must not paint anything.
    Picture picture(*image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    ASSERT_TRUE(makeup_->begin(portrait));
    EXPECT_TRUE(makeup_->measure(portrait).ok());
    EXPECT_TRUE(makeup_->paint(portrait).ok());
  }
  // Compared only after the Picture is gone, as in the other tests.
  EXPECT_TRUE(testing::samePicture(*image, *before));
}

TEST_F(Dideze3DModuleTest, aShortageCostsOnlyItsFrame) {
  GuardedImage before = portrait_.nv21();
  wishes_.makeup[0] = {.lightFaceWhole3D = 100};
  GuardedImage expected = paint();
  ASSERT_FALSE(testing::samePicture(*expected, *before));
  int shortages = 0;
  // Goes on round by round until the failing memory has no further case to try.
  for (testing::FailingMemory memory(7); memory.nextRound();) {
    // A fresh module has to take its templates within this measure, which puts their allocations
    // among those that may fail.
    makeup_.emplace(nullptr);  // without templates
    GuardedImage image = portrait_.nv21();
    Picture picture(*image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    ASSERT_TRUE(makeup_->begin(portrait));
    // Memory fails only during this call; guarded turns what is thrown into a status.
    const Status status = memory.during([&] { return guarded([&] { return makeup_->measure(portrait); }); });
    shortages += status == Cause::kNoMemory;
    // The same module, perhaps with templates half taken, must make the full picture as soon as
    // memory is back.
    EXPECT_TRUE(testing::samePicture(*paint(), *expected));
  }
  // Without a single real shortage, the loop would have proved nothing.
  EXPECT_GT(shortages, 0);
}

// Alike for light and makeup.
TEST_F(Dideze3DModuleTest, aGraphicsProcessorWithoutMemoryIsToldAndLeavesThePicture) {
  const testing::LogCapture log;
  wishes_.makeup[0] = {.lightFaceWhole3D = 100, .eyeBrighten = 100};
  // The light module goes by the shape settings and the makeup by its own, so both have work in
  // the same portrait.
  wishes_.shapeNum = 1;
  wishes_.shape[0].facialStereoLight = 100;
  const std::unique_ptr<BeautyModule> light = RezuruZazoda3R::make(nullptr);
  GuardedImage before = portrait_.nv21();
  for (BeautyModule* painter : {light.get(), static_cast<BeautyModule*>(&*makeup_)}) {
    SCOPED_TRACE(painter->name());
    int shortages = 0;
    // Counts the rounds, including those in which nothing has failed.
    for (testing::FailingGpu gpu; gpu.nextRound(); ++shortages) {
      GuardedImage image = portrait_.nv21();
      // Lives outside the inner block, since its result is read after the Picture is gone.
      FrameSteps steps;
      {
        Picture picture(*image, heap_);
        PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
        // Flat makeup begins and measures to supply the levels but never paints, so a changed
        // picture is the painter's work.
        for (BeautyModule* module : {static_cast<BeautyModule*>(&flat_), painter}) {
          ASSERT_TRUE(module->begin(portrait));
          ASSERT_TRUE(module->measure(portrait).ok());
        }
        (void)steps.run([&] { return painter->paint(portrait); });
        (void)steps.run([&] { return picture.finish(); });
      }
      EXPECT_EQ(fenxResultOf(steps.result()), gpu.hasFailed() ? kFenxOutOfMemory : kFenxOk);
      // Holds both ways: a failure leaves the picture untouched, and a round without one must
      // change it.
      EXPECT_EQ(testing::samePicture(*image, *before), gpu.hasFailed());
    }
    EXPECT_GT(shortages, 5);
  }
}

TEST_F(Dideze3DModuleTest, faceWithoutLevelsStaysAsItIs) {
  wishes_.makeup[1] = {.lightFaceWhole3D = 100, .warp3D = 100, .eyeBrighten = 100};  // of somebody who isn't there
  // Dideze3D::begin looks at no more settings than there are faces, so the second one doesn't
  // count.
  wishes_.makeupNum = 2;
  GuardedImage before = portrait_.nv21(), after = paint();
  // The right side is still -1, as no pixel differs.
  EXPECT_LT(changeBetween(*before, *after).right, 0);
}

}  // namespace
}  // namespace kelo
