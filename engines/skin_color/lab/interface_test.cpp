/*
 * Drives the C interface with synthetic portraits, on handles for video and for photos. The
 * fixture keeps one preview handle over many frames, to check how its output changes with time.
 * The other tests make their own handles and check status codes, log lines and what happens when
 * allocations fail.
 */
#include "kelo/skin_color_lab.h"

#include <gtest/gtest.h>

#include "engines/skin_color/lab/measure.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

class Preview : public ::testing::Test {
 protected:
  // The effect is switched on through the parameters before any frame is shown; members are ready
  // by then, as their initializers run before this body.
  Preview() {
    EXPECT_EQ(OSCHLAB_Create(&handle, 1), 0);
    param.fTargetV = 1;
    EXPECT_EQ(OSCHLAB_SetPreviewParam(handle, &param), 0);
  }
  ~Preview() override { OSCHLAB_Release(handle); }

  // One frame of a preview: measure, then read the outcome. Null outlines stand for a frame
  // without a face, which must still succeed.
  SkinColorLabOutputParam show(const VOUTLINES* outlines) {
    EXPECT_EQ(OSCHLAB_Preprocess(handle, frame.get(), outlines, nullptr, nullptr), 0);
    SkinColorLabOutputParam output;
    EXPECT_EQ(OSCHLAB_GetOutputParam(handle, &output), 0);
    return output;
  }

  // Declared before frame and outlines, which are made from it.
  testing::Portrait portrait{300, 320};
  testing::GuardedImage frame = portrait.nv21();
  VOUTLINES outlines = portrait.outlines();
  SkinColorParam param = kSkinColorLabDefaults;
  SkinColorLabHandle* handle = nullptr;
};

TEST_F(Preview, fadesInAndFollowsTheBrightnessSlider) {
  float factor = 0;
  SkinColorLabOutputParam output;
  // At 0.14 a frame at most, the way from 0 to 1 takes at least 8 frames; 40 leave room for a
  // slower start.
  for (int i = 0; i < 40; ++i) {
    output = show(&outlines);
    EXPECT_LE(output.fLevelFactor, factor + 0.14f) << i;
    factor = output.fLevelFactor;
  }
  EXPECT_EQ(factor, 1);
  const int bright = output.iLevelL;
  // The level has to be well above 0, or the descent below would prove nothing.
  EXPECT_GT(bright, 20);

  param.iLevelV = 0;
  for (int i = 0; i < 80; ++i) {
    // Set again before each frame: repeating the same parameters must not hold up the descent.
    ASSERT_EQ(OSCHLAB_SetPreviewParam(handle, &param), 0);
    const int level = output.iLevelL;
    output = show(&outlines);
    // For a bright level of 40 a step may be 11 at most. The 1 allows for levels that are cut to
    // whole numbers.
    EXPECT_LE(std::abs(output.iLevelL - level), bright / 4 + 1) << i;
  }
  EXPECT_LE(output.iLevelL, 1);

  // Without faces the factor has to get back to exactly 0, not just near it.
  for (int i = 0; i < 40; ++i) output = show(nullptr);
  EXPECT_EQ(output.fLevelFactor, 0);
}

TEST(Interface, refusesWhatItCannotMeasure) {
  testing::Portrait portrait(300, 320);
  VOUTLINES outlines = portrait.outlines();
  const VFACES boxes = portrait.faces();
  SkinColorLabHandle* handle = nullptr;
  ASSERT_EQ(OSCHLAB_Create(&handle, 0), 0);
  SkinColorParam param;
  SkinColorLabOutputParam output;
  EXPECT_EQ(OSCHLAB_GetDefaultParam(handle, &param), 0);
  EXPECT_EQ(param.iSkinShadingLevel, 75);
  // Handles for photos have no preview to set or to read, hence -1 for both calls.
  EXPECT_EQ(OSCHLAB_SetPreviewParam(handle, &param), -1);
  EXPECT_EQ(OSCHLAB_GetOutputParam(handle, &output), -1);

  const VImage* image = portrait.rgb.get();
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 0);
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, nullptr, nullptr, &boxes), 0);
  // Neither outlines nor boxes: there is no face to measure.
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, nullptr, nullptr, nullptr), 2);
  EXPECT_EQ(OSCHLAB_Preprocess(nullptr, image, &outlines, nullptr, nullptr), -1);
  // The count alone decides here, as the points stay the same: 121 gives 3, while 94 gives 2, like
  // a call without faces.
  outlines.iOutlineNumOneFace = 121;
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 3);
  outlines.iOutlineNumOneFace = 94;
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 2);

  VImage skin;
  // Fetched anew, since the count was changed above.
  outlines = portrait.outlines();
  ASSERT_EQ(OSCHLAB_GetSkinSegMask(handle, image, &outlines, &skin), 0);
  // The image is only 300 wide; 320 is the side that OSCHLAB_GetSkinSegMask asks for.
  EXPECT_EQ(skin.i32Width, 320);
  EXPECT_EQ(skin.u32PixelArrayFormat, kPixelGray);
  OSCHLAB_Release(handle);
}

TEST(Interface, tellsOfFramesThatNoCameraDelivers) {
  testing::Portrait portrait(300, 320);
  testing::GuardedImage nv21 = portrait.nv21();
  const VOUTLINES outlines = portrait.outlines();
  SkinColorLabHandle* handle = nullptr;
  ASSERT_EQ(OSCHLAB_Create(&handle, 0), 0);
  for (const VImage* image : {nv21.get(), portrait.rgb.get()}) {
    const testing::LogCapture log;
    EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 0);
    // The comparison counts as 0 for NV21 and 1 for RGB: the warning comes once, yet the frame is
    // measured all the same. Each round has its own capture, so counts don't add up.
    EXPECT_EQ(log.count("Input image's format is WRONG!!"), image != nv21.get());
  }
  OSCHLAB_Release(handle);
}

TEST(Interface, reportsWhenMemoryRunsOut) {
  testing::Portrait portrait(100, 120);
  const VOUTLINES outlines = portrait.outlines();
  const VImage skin = VBlk2Img(portrait.skin.get());
  // Runs the calls in an app's order and stops at the first failure, but releases in any case,
  // even a handle that is still null.
  const auto measure = [&](int32_t isVideo, VImage& mask) {
    SkinColorLabHandle* handle = nullptr;
    int32_t status = OSCHLAB_Create(&handle, isVideo);
    if (status == kOk && isVideo) status = OSCHLAB_SetPreviewParam(handle, &kSkinColorLabDefaults);
    if (status == kOk) status = OSCHLAB_Preprocess(handle, portrait.rgb.get(), &outlines, &skin, nullptr);
    if (status == kOk) status = OSCHLAB_GetSkinSegMask(handle, portrait.rgb.get(), &outlines, &mask);
    OSCHLAB_Release(handle);
    return status;
  };
  VImage mask;
  for (const int32_t isVideo : {0, 1}) {
    // Must succeed with memory to spare, or failures below would say nothing about memory.
    ASSERT_EQ(measure(isVideo, mask), kOk);
    for (testing::FailingMemory memory; memory.nextRound();) {
      const int32_t result = memory.during([&] { return measure(isVideo, mask); });
      // A refused allocation has to surface as kOutOfMemory from whichever call met it; none may
      // be swallowed or turned into another code.
      EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
    }
  }
}

}  // namespace
}  // namespace kelo
