#include "fenx/gtr/gtr_algo.h"

#include <gmock/gmock.h>

#include <thread>

#include "fenx/base/image_descriptor.h"
#include "standins/calls/calls.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::Contains;

class GtrTest : public ::testing::Test {
 protected:
  GtrTest() {
    // Drops calls left over from an earlier test, since one test compares the whole list.
    standins::takeCalls();
    EXPECT_TRUE(context_.acquireFaceBuffers().ok());
    EXPECT_TRUE(algo_.create(&create_).ok());
    frame_.srcImg = frame_.dstImg = VImage2VImageF(*image_);
    frame_.gtrParams = &params_;
    params_.gtrParamNum = 3;
    for (int i = 0; i < 3; ++i)
      context_.vision->faces.add({.id = 10 + i, .box = {40 * i, 10, 40 * i + 40, 50}, .eyesSearched = true});
    context_.vision->wanted = 3;
    // Fine noise, which smoothing takes away.
    for (int y = 0; y < image_->i32Height; ++y)
      for (int x = 0; x < image_->i32Width; ++x)
        plane(*image_).row(y)[x] = static_cast<uint8_t>(100 + (x + y) % 2 * 10);
  }

  // process is called only after a successful init, and a failed init gives its own status back.
  Status run() {
    const Status status = algo_.init(&frame_);
    return status.ok() ? algo_.process(&frame_) : status;
  }
  // How much noise is left in the middle of a face.
  int noiseIn(int face) const {
    // Row 30 and column 40 * face + 20 are the middle of the face's box, which for face 1 means
    // column 60. Neighbours there are 100 and 110, so an untouched face gives 10.
    const uint8_t* row = plane(image_record()).row(30) + 40 * face + 20;
    return std::abs(row[0] - row[1]);
  }
  const VImage& image_record() const { return *const_cast<testing::GuardedImage&>(image_); }

  KeloFenxCreateParam create_ = {.gtrConfPath = "retouch.cfg", .ability = kKFAGtrMask};
  FenxContext context_{nullptr};
  // Declared after context_, to which it holds a reference, and so destroyed before it.
  GTRAlgo algo_{nullptr, context_};
  testing::GuardedImage image_{kPixelNV21, 120, 60};
  KeloFenxGtrParams params_ = {};
  KeloFenxProcParam frame_ = {};
};

TEST_F(GtrTest, smoothsEachFaceByItsOwnLevelOnEveryFrame) {
  context_.vision->faces[1].attributes.statue = 1;  // which leaves the later faces their own entries
  params_.gtrParam[0].faceNetParam.skinSoften = 100;
  // This level belongs to the statue and must vanish with it. If it moved on to face 2, whose own
  // level is 0, the noise there would fall below 10.
  params_.gtrParam[1].faceNetParam.skinSoften = 100;
  for (int frame = 0; frame < 2; ++frame) {
    ASSERT_TRUE(run().ok());
    ASSERT_TRUE(algo_.deinit().ok());
  }
  EXPECT_LT(noiseIn(0), 3);
  EXPECT_EQ(noiseIn(1), 10);
  EXPECT_EQ(noiseIn(2), 10);
  EXPECT_TRUE(image_.intact());
  // The handle is created once for both frames. In each, init counts two faces without the statue,
  // while the attributes and eye regions still count three.
  std::vector<std::string> calls = {"keloPowerCreate retouch.cfg"};
  for (int frame = 0; frame < 2; ++frame)
    for (const char* call :
         {"keloPowerSetParam 0x20100: _gtr", "keloPowerInit 120x60: 2", "keloPowerSetParam 0x20101: 3",
          "keloPowerSetParam 0x20106: 3", "keloPowerSetParam 0x20107: 3", "keloGTRToolProcess: 2", "keloPower face 0",
          "keloPower face 1", "keloPowerUninit"})
      calls.push_back(call);
  EXPECT_EQ(standins::takeCalls(), calls);
}

TEST_F(GtrTest, takesOneLevelForAllFromTheLibrarysOwnConfiguration) {
  params_.useEffectCfg = 1;
  params_.simpleParam[0] = {.moleRemoval = 1, .skinSoften = 100};
  ASSERT_TRUE(run().ok());
  for (int face = 0; face < 3; ++face) EXPECT_LT(noiseIn(face), 3) << face;
  EXPECT_THAT(standins::takeCalls(), Contains("keloPowerSetParam 0x20103: 0"));
}

TEST_F(GtrTest, sendsEyeRegionsOfAllFacesOrOfNone) {
  testing::LogCapture log;
  // Two of three faces searched is not enough, so both lists arrive with a count of 0. The message
  // is expected twice, once for folds and once for glasses.
  context_.vision->faces[1].eyesSearched = false;
  EXPECT_TRUE(run().ok());
  EXPECT_EQ(log.count("The number(2) of faces with silkworm is not equal to the actual number(3) of faces"), 2);
  const auto calls = standins::takeCalls();
  EXPECT_THAT(calls, Contains("keloPowerSetParam 0x20106: 0"));
  EXPECT_THAT(calls, Contains("keloPowerSetParam 0x20107: 0"));
}

TEST_F(GtrTest, copiesTheCompanionThrough) {
  testing::GuardedImage in(kPixelGray, 16, 4), out(kPixelGray, 16, 4);
  in.fill(0, 5);
  frame_.companionType = kFenxCompanionPair;
  frame_.companionIn = VImage2VImageF(*in);
  // A separate output, so the value 5 can only get there by the copy after processing.
  frame_.companionOut = VImage2VImageF(*out);
  ASSERT_TRUE(run().ok());
  EXPECT_EQ(out->ppu8Plane[0][3], 5);
  EXPECT_THAT(standins::takeCalls(), Contains("keloPowerSetParam 0x20109: 1"));
}

TEST_F(GtrTest, refusesFramesWithoutFacesOrSettings) {
  testing::LogCapture log;
  context_.vision->wanted = 0;
  EXPECT_EQ(algo_.init(&frame_), Status(Cause::kInvalid));
  context_.vision->wanted = 3;
  // Missing settings do not stop init: only process looks at gtrParams.
  ASSERT_TRUE(algo_.init(&frame_).ok());
  frame_.gtrParams = nullptr;
  EXPECT_EQ(algo_.process(&frame_), Status(Cause::kInvalid));
}

TEST_F(GtrTest, canBeAbortedAtAnyMoment) {
  testing::LogCapture log;
  std::atomic<bool> stop = false;
  std::thread aborter([&] {
    while (!stop) (void)algo_.abort();
  });
  for (int frame = 0; frame < 50; ++frame) {
    ASSERT_TRUE(algo_.init(&frame_).ok());
    (void)algo_.process(&frame_);
    ASSERT_TRUE(algo_.deinit().ok());
  }
  // The other thread keeps aborting until after this call, so destruction is covered as well as
  // running frames.
  ASSERT_TRUE(algo_.destroy().ok());
  stop = true;
  aborter.join();
}

}  // namespace
}  // namespace kelo
