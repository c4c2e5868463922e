// Frames for which memory runs out: each allocation of the main interface fails in turn.
#include <gtest/gtest.h>

#include "fenx/base/image_descriptor.h"
#include "fenx/testing/frame_channels.h"
#include "standins/zapt/script_file.h"
#include "testing/failing_memory.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

constexpr int kWidth = 240, kHeight = 300;  // with eyes that are large enough to be brightened

// Keeps one handle, one portrait and its settings for all frames of a test. The parameter is the
// pixel format of the frames.
class FrameOutOfMemory : public ::testing::TestWithParam<uint32_t> {
 protected:
  FrameOutOfMemory() {
    const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty | kKFAGtrMask};
    const KeloFenxInitParam init = {};
    handle_ = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle_, &init), kFenxOk);
    beauty_.labSkinColor[0] = {.enabled = 1, .targetH = 42, .targetS = 27, .targetV = 85, .levelH = 50, .levelS = 50};
    beauty_.basicBeauty[0] = {.eyeShine = 100, .eyeClarity = 100, .irisShine = 100};
    retouch_.simpleParam[0].skinSoften = 100;
  }
  ~FrameOutOfMemory() override { EXPECT_EQ(keloFenxDestroy(handle_), kFenxOk); }

  // Fills the image from the source again, since the frame before was processed in place and left
  // its result there. The frame points at the image and at the fixture's settings.
  KeloFenxProcParam frameOf(GuardedImage& image) {
    testing::copyPicture(*source_, *image);
    KeloFenxProcParam frame = {
        .srcImg = VImage2VImageF(*image), .uiZoom = 1, .beautyParams = &beauty_, .gtrParams = &retouch_};
    frame.dstImg = frame.srcImg;
    frame.faces.faceNum = -1;
    return frame;
  }

  // Has to be declared before source_ and script_, which are both made from it.
  testing::Portrait portrait_{kWidth, kHeight};
  GuardedImage source_ = portrait_.nv21();
  const zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  KeloFenxBeautyParams beauty_ = {.lut = SKIN_TABLES, .skinWhiten = 80, .skinColor = 50, .basicBeautyNum = 1};
  KeloFenxGtrParams retouch_ = {.useEffectCfg = 1, .gtrParamNum = 1};
  void* handle_ = nullptr;
};

// Takes a good frame as the reference and then repeats it while memory fails, until a round gets
// through with all that it needs.
TEST_P(FrameOutOfMemory, isReportedAndTheNextFrameIsWhole) {
  const uint32_t format = GetParam();
  // The skin colour entry from the constructor counts for I420 only, where the number becomes 1;
  // for the other formats it is 0.
  beauty_.skinColorNum = format == kPixelI420;
  GuardedImage expected(format, kWidth, kHeight), image(format, kWidth, kHeight);
  for (int i = 0; i < 2; ++i) {  // the first also opens what lasts
    const KeloFenxProcParam frame = frameOf(expected);
    ASSERT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  }
  int reported = 0;
  for (testing::FailingMemory memory(7); memory.nextRound();) {
    const KeloFenxProcParam frame = frameOf(image);
    const int32_t result = memory.during([&] { return keloFenxProcess(handle_, &frame); });
    reported += result == kFenxOutOfMemory;
    // A frame may fail as a whole or be complete, but kFenxOk with a picture that differs from the
    // reference is wrong. The guards have to be intact in both cases.
    EXPECT_TRUE(result == kFenxOutOfMemory || (result == kFenxOk && testing::samePicture(*image, *expected))) << result;
    EXPECT_TRUE(image.intact());
  }
  // Makes sure that failures really reached the caller, in at least 6 rounds; otherwise the loop
  // would prove little.
  EXPECT_GT(reported, 5);
  EXPECT_TRUE(testing::samePicture(*image, *expected)) << "the last round has all that it needs";
}

// Each format has memory of its own on its way to the modules, which need theirs for all alike.
INSTANTIATE_TEST_SUITE_P(Formats, FrameOutOfMemory, ::testing::Values(kPixelNV21, kPixelI420, kPixelP010),
                         [](const auto& format) { return std::string(pixelFormat(format.param).name); });

// Takes a new handle for each round, since a successful init can't be repeated. After a failed one
// the second try, now with memory, has to succeed; after a good one it has to be refused as
// kFenxWrongState.
TEST(InitOutOfMemory, canBeTriedAgain) {
  const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty};
  const KeloFenxInitParam init = {};
  int failures = 0;
  for (testing::FailingMemory memory; memory.nextRound();) {
    void* handle = keloFenxCreate(&create);
    const int32_t result = memory.during([&] { return keloFenxInit(handle, &init); });
    failures += result == kFenxOutOfMemory;
    EXPECT_EQ(keloFenxInit(handle, &init), result == kFenxOk ? kFenxWrongState : kFenxOk);
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
  }
  EXPECT_GT(failures, 0);
}

}  // namespace
}  // namespace kelo
