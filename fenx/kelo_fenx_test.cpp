/*
 * Drives the exported functions with fake algorithm objects in place of the real ones and checks
 * results, pixels, log lines and the order in which the objects are called. The fixture owns the
 * fakes' shared record: they append their calls to it, and the tests plant failures, exceptions
 * and a per-frame hook there. A test usually starts a handle, which forgets the calls made so far,
 * sends frames through it and compares the record with what it expects. Guarded images show
 * whether anything was written outside a picture.
 */
#include "kelo/fenx.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <thread>

#include "fenx/base/image_descriptor.h"
#include "fenx/testing/fake_algos.h"
#include "imagelib/base/log.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::GuardedImage;
using ::testing::IsEmpty;
using testing::LogCapture;
using testing::samePicture;

// The frame points at the pixels of both images, so they have to outlive it. All that isn't set
// here is zero, which means no companion images and no settings.
KeloFenxProcParam frameOf(const VImage& source, const VImage& destination) {
  KeloFenxProcParam frame = {};
  frame.srcImg = VImage2VImageF(source);
  frame.dstImg = VImage2VImageF(destination);
  frame.faces.faceNum = -1;
  return frame;
}

// Each test gets a fresh fixture, so the generator with its fixed seed gives the same pixels on
// each run. The handle is destroyed in the destructor's body, while the fakes' record and the log
// capture, being members, still exist.
class KeloFenx : public ::testing::Test {
 protected:
  // Has to be set before a handle is made, since keloFenxCreate already creates the algorithm
  // objects.
  KeloFenx() { testing::fakeAlgos = &algos_; }
  ~KeloFenx() override {
    if (handle_) keloFenxDestroy(handle_);
  }

  // Clears the record at the end, so that tests see only the calls after creation and init. A
  // failed ASSERT leaves just this function, and the test goes on.
  void start(uint32_t ability) {
    KeloFenxCreateParam create = {};
    create.ability = ability;
    create.logLevel = 3;
    handle_ = keloFenxCreate(&create);
    const KeloFenxInitParam init = {};
    ASSERT_EQ(keloFenxInit(handle_, &init), kFenxOk);
    algos_.calls.clear();
  }

  LogCapture log_;
  testing::FakeAlgos algos_;
  std::mt19937 random_{5};
  void* handle_ = nullptr;
};

// One ability for each of the three algorithm objects.
constexpr uint32_t kAllAbilities = kKFABasicBeauty | kKFAGtrMask | kKFABokehMask;

// Sends 7 formats, each in place and not, in 3 sizes through one handle: 42 frames. The sizes
// cover equal gaps, gaps that differ between source and destination, and an odd width and height.
TEST_F(KeloFenx, framesOfEveryFormatReachTheAlgorithmObjects) {
  start(kAllAbilities);
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010, kPixelGray, kPixelU16})
    for (const bool inPlace : {false, true})
      for (const auto& [width, height, sourceGap, destinationGap] :
           {std::array{64, 48, 0, 0}, {66, 34, 6, 30}, {35, 19, 0, 0}}) {
        SCOPED_TRACE(std::string(pixelFormat(format).name) + (inPlace ? " in place " : " ") + std::to_string(width));
        // Kept apart as the reference, because in place the source is overwritten with the result.
        GuardedImage original(format, width, height, sourceGap);
        original.fillRandom(random_);
        GuardedImage copy(format, width, height, destinationGap);
        copyPlanes(*original, *copy);
        GuardedImage destination(format, width, height, destinationGap);
        // In place, source is another name for the destination, so the picture below is copied
        // into the destination itself.
        GuardedImage& source = inPlace ? destination : copy;
        copyPlanes(*original, *source);

        int frames = 0;
        // The hook refers to locals of this round and is replaced in the next before another frame
        // runs.
        algos_.onProcess = [&](const KeloFenxProcParam& frame, const FenxContext& context) {
          const VImage work = VImageF2VImage(frame.srcImg);
          // The objects are handed the destination's own memory as their source image, so each
          // goes on from the result of the one before.
          EXPECT_EQ(work.ppu8Plane[0], destination->ppu8Plane[0]);
          // Each call changes the first sample below, so only the first of the three, where frames
          // is still 0, may find the original picture.
          EXPECT_EQ(samePicture(work, *original), frames++ == 0);
          // The untouched source has to stay available to all three, even in place, where the work
          // image has already overwritten it.
          EXPECT_TRUE(samePicture(context.sourceImage, *original));
          ++plane(work).row(0)[0];
        };
        const KeloFenxProcParam frame = frameOf(*source, *destination);
        // A copy is passed and compared byte by byte afterwards: the objects get another srcImg
        // than the caller gave, but the caller's struct must not show it.
        KeloFenxProcParam given = frame;
        EXPECT_EQ(keloFenxProcess(handle_, &given), kFenxOk);
        EXPECT_EQ(frames, 3);
        EXPECT_EQ(memcmp(&given, &frame, sizeof frame), 0);
        EXPECT_TRUE(destination.intact() && copy.intact());
      }
}

// Each object goes through init, process and deinit within a single frame, before the next one
// starts.
TEST_F(KeloFenx, algorithmObjectsRunInOrderOnEachFrame) {
  start(kAllAbilities);
  GuardedImage image(kPixelNV21, 16, 8);
  KeloFenxProcParam frame = frameOf(*image, *image);
  const auto everyCall =
      ElementsAre("fenx_gtr.init", "fenx_gtr.process", "fenx_gtr.deinit", "fenx_beauty.init", "fenx_beauty.process",
                  "fenx_beauty.deinit", "fenx_bokeh.init", "fenx_bokeh.process", "fenx_bokeh.deinit");
  // The second frame has to give the same calls, so nothing may be left over from the first.
  for (int i = 0; i < 2; ++i) {
    algos_.calls.clear();
    EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
    EXPECT_THAT(algos_.calls, everyCall);
  }

  // One that fails leaves the frame to the next.
  algos_.results = {{"fenx_gtr.init", Cause::kInvalid}, {"fenx_beauty.process", Cause::kFailed}};
  // An object whose init fails gets neither process nor deinit, while one whose process fails is
  // still deinitialised. Neither changes the result of the frame.
  algos_.calls.clear();
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  EXPECT_THAT(algos_.calls,
              ElementsAre("fenx_gtr.init", "fenx_beauty.init", "fenx_beauty.process", "fenx_beauty.deinit",
                          "fenx_bokeh.init", "fenx_bokeh.process", "fenx_bokeh.deinit"));
  // The log gives the Cause as a number: 3 for the kInvalid of init, and 2 below for the kFailed
  // of process.
  EXPECT_EQ(log_.count("fenx_gtr init failed, ret=3"), 1);
  EXPECT_EQ(log_.count("fenx_beauty process failed, ret=2"), 1);

  // So does one that is cut short, but the caller hears of it. The next frame runs as ever.
  algos_.results = {{"fenx_beauty.process", Cause::kNoMemory}};
  // Unlike kFailed above, kNoMemory reaches the caller as a result of its own.
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOutOfMemory);
  algos_.results.clear();
  algos_.throws = "fenx_gtr.process";
  algos_.calls.clear();
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxFailed);
  // Even after the exception the object is deinitialised and the other two still run.
  EXPECT_THAT(algos_.calls, everyCall);
  EXPECT_EQ(log_.count("Errorcode = 0x8 catchinfo = thrown by fenx_gtr.process"), 1);
  algos_.throws.clear();
  algos_.calls.clear();
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  EXPECT_THAT(algos_.calls, everyCall);
}

// The output starts out different from the random input and no hook is set for the one object that
// runs, so the companion has to be copied by the code around the objects.
TEST_F(KeloFenx, theCompanionComesThroughWhoeverWorksOnIt) {
  start(kKFABasicBeauty);
  GuardedImage image(kPixelNV21, 16, 8), in(kPixelGray, 8, 4), out(kPixelGray, 8, 4);
  in.fillRandom(random_);
  KeloFenxProcParam frame = frameOf(*image, *image);
  frame.companionType = kFenxCompanionPair;
  frame.companionIn = VImage2VImageF(*in);
  frame.companionOut = VImage2VImageF(*out);
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  EXPECT_TRUE(samePicture(*out, *in));
}

// The images are 36 wide but are described as 35. Both widths have 18 chroma samples to a row, so
// the whole chroma planes can be compared; a copy of 35 / 2 = 17 would lose the last one. With no
// abilities the frame is merely copied.
TEST_F(KeloFenx, theLastColumnOfAnOddWidthKeepsItsColourInOtherImages) {
  start(0);
  for (const uint32_t format : {kPixelNV21, kPixelI420, kPixelP010}) {
    SCOPED_TRACE(pixelFormat(format).name);
    GuardedImage in(format, 36, 18), out(format, 36, 18), companionOut(format, 36, 18);
    in.fillRandom(random_);
    KeloFenxProcParam frame = frameOf(*in, *out);
    frame.companionType = kFenxCompanionPair;
    frame.companionIn = frame.srcImg;
    frame.companionOut = VImage2VImageF(*companionOut);
    for (VImageF* image : {&frame.srcImg, &frame.dstImg, &frame.companionIn, &frame.companionOut}) image->width = 35;
    EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
    // Starts behind the luma plane, whose 36th column lies outside the described picture and
    // needn't be copied.
    for (int i = 1; i < pixelFormat(format).planes; ++i) {
      EXPECT_TRUE(testing::samePixels(plane(*out, i), plane(*in, i)));
      EXPECT_TRUE(testing::samePixels(plane(*companionOut, i), plane(*in, i)));
    }
  }
}

// Several abilities can share an object, and an ability that none of them serves creates nothing.
// The record is compared before the handle is destroyed, which would add to it.
TEST_F(KeloFenx, aHandleHoldsTheObjectsThatItsAbilitiesAskFor) {
  struct {
    uint32_t ability;
    std::vector<std::string> created;
  } const cases[] = {{kKFAMakeup, {"fenx_beauty.create"}},
                     {0x10000000, {}},
                     {0x80000, {"fenx_gtr.create"}},
                     {kAllAbilities, {"fenx_gtr.create", "fenx_beauty.create", "fenx_bokeh.create"}}};
  for (const auto& [ability, created] : cases) {
    SCOPED_TRACE(ability);
    algos_.calls.clear();
    KeloFenxCreateParam create = {};
    create.ability = ability;
    void* handle = keloFenxCreate(&create);
    EXPECT_EQ(algos_.calls, created);
    keloFenxDestroy(handle);
  }

  // An object that can't be created doesn't cost the handle: init and frames succeed, and only the
  // other object is called.
  algos_.results = {{"fenx_gtr.create", Cause::kNoMemory}};
  start(kKFAGtrMask | kKFABasicBeauty);
  GuardedImage image(kPixelNV21, 16, 8);
  KeloFenxProcParam frame = frameOf(*image, *image);
  EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  EXPECT_THAT(algos_.calls, ElementsAre("fenx_beauty.init", "fenx_beauty.process", "fenx_beauty.deinit"));
}

// Each case spoils a copy of a good frame in one respect. The record isn't cleared between cases,
// so a single call to an object would show.
TEST_F(KeloFenx, aBadFrameIsRefusedBeforeAnythingRuns) {
  start(kAllAbilities);
  GuardedImage source(kPixelNV21, 16, 8);
  GuardedImage destination(kPixelNV21, 16, 8);
  GuardedImage hdr(kPixelP010, 16, 8);
  const KeloFenxProcParam good = frameOf(*source, *destination);
  KeloFenxProcParam goodHdr = frameOf(*hdr, *hdr);
  goodHdr.srcImg.colorSpace = kFenxColorSpaceHDR;
  goodHdr.companionType = kFenxCompanionSDR;
  goodHdr.companionIn = good.srcImg;

  struct {
    const char* what;
    std::function<void(KeloFenxProcParam&)> spoil;
    bool hdr;
    int32_t result;
  } const cases[] = {
      {"formats differ", [](auto& frame) { frame.dstImg.format = kPixelNV12; }, false, kFenxBadArgument},
      {"no pixels", [](auto& frame) { frame.srcImg.data[0] = nullptr; }, false, kFenxBadArgument},
      {"no chroma", [](auto& frame) { frame.dstImg.data[1] = nullptr; }, false, kFenxBadArgument},
      {"negative height", [](auto& frame) { frame.dstImg.height = -8; }, false, kFenxBadArgument},
      {"sizes differ", [](auto& frame) { frame.dstImg.width = 14; }, false, kFenxBadArgument},
      {"rows overlap", [](auto& frame) { frame.srcImg.stride[0] = 8; }, false, kFenxBadArgument},
      {"unknown format", [](auto& frame) { frame.srcImg.format = frame.dstImg.format = 99; }, false, kFenxUnsupported},
      {"in place, no chroma",
       [](auto& frame) {
         // Spoils the source before it is copied to the destination, so that both descriptions
         // stay identical and the frame still counts as in place.
         frame.srcImg.data[1] = nullptr;
         frame.dstImg = frame.srcImg;
       },
       false, kFenxBadArgument},
      {"in place, rows overlap",
       [](auto& frame) {
         // A row of 16 samples needs 16 bytes, so with a stride of 8 each row would run into the
         // next.
         frame.srcImg.stride[0] = 8;
         frame.dstImg = frame.srcImg;
       },
       false, kFenxBadArgument},
      {"in place, unknown format",
       [](auto& frame) {
         // With 99 on both sides the comparison of the formats passes, and the result is
         // kFenxUnsupported instead of kFenxBadArgument.
         frame.srcImg.format = 99;
         frame.dstImg = frame.srcImg;
       },
       false, kFenxUnsupported},
      {"HDR in 8 bits", [](auto& frame) { frame.srcImg.format = frame.dstImg.format = kPixelNV21; }, true,
       kFenxBadArgument},
      {"HDR with a pair", [](auto& frame) { frame.companionType = kFenxCompanionPair; }, true, kFenxBadArgument},
      {"empty companion", [](auto& frame) { frame.companionIn.width = 0; }, true, kFenxBadArgument},
  };
  for (const auto& [what, spoil, isHdr, result] : cases) {
    SCOPED_TRACE(what);
    KeloFenxProcParam frame = isHdr ? goodHdr : good;
    spoil(frame);
    log_.clear();
    EXPECT_EQ(keloFenxProcess(handle_, &frame), result);
    EXPECT_THAT(algos_.calls, IsEmpty());
    // The general line that processing failed isn't enough: another error line has to give the
    // reason.
    const auto tellsMore = [](const LogCapture::Line& line) {
      return line.priority == kLogError && line.text.find("process failed") == std::string::npos;
    };
    EXPECT_TRUE(std::ranges::any_of(log_.lines(), tellsMore)) << "no reason in the log";
  }
  // The unspoiled frames pass, so each refusal came from what was spoiled, and the handle still
  // works after them.
  for (KeloFenxProcParam frame : {good, goodHdr}) EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
}

// Also pins down what is no error: keloFenxGetParam leaves the value at 7, and
// keloFenxGetLastError accepts null.
TEST_F(KeloFenx, nullArgumentsAreRefused) {
  start(0);
  const KeloFenxInitParam init = {};
  KeloFenxProcParam frame = {};
  int32_t value = 7;
  EXPECT_EQ(keloFenxCreate(nullptr), nullptr);
  EXPECT_EQ(keloFenxSetParam(handle_, kFenxKeyIgnored, nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxSetParam(nullptr, kFenxKeyIgnored, ""), kFenxBadArgument);
  EXPECT_EQ(keloFenxGetParam(handle_, 0, nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxGetParam(handle_, 0, &value), kFenxOk);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(keloFenxInit(nullptr, &init), kFenxBadArgument);
  EXPECT_EQ(keloFenxInit(handle_, nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxRunStage(handle_, kFenxStagePreProc, nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxProcess(nullptr, &frame), kFenxBadArgument);
  EXPECT_EQ(keloFenxProcess(handle_, nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxAbort(nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxUninit(nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxDestroy(nullptr), kFenxBadArgument);
  EXPECT_EQ(keloFenxGetLastError(nullptr), kFenxOk);
}

// An unknown key is refused even while the handle is initialised. After uninit the two keys of the
// process still work, whereas one that belongs to the handle is in the wrong state.
TEST_F(KeloFenx, keysOfTheProcessAreSetInEveryState) {
  start(0);
  EXPECT_EQ(keloFenxSetParam(handle_, 0x12345, "x"), kFenxUnsupported);
  EXPECT_EQ(keloFenxUninit(handle_), kFenxOk);
  EXPECT_EQ(keloFenxSetParam(handle_, kFenxKeyIgnored, "x"), kFenxOk);
  EXPECT_EQ(keloFenxSetParam(handle_, kFenxKeyDumpPrefix, "x"), kFenxOk);
  EXPECT_EQ(keloFenxSetParam(handle_, kFenxKeyVisionResults, "x"), kFenxWrongState);
}

// The steps leave the handle created, initialised or uninitialised again. In each state the object
// is destroyed exactly once.
TEST_F(KeloFenx, destroyTearsDownFromAnyState) {
  for (const int steps : {0, 1, 2}) {
    SCOPED_TRACE(steps);
    KeloFenxCreateParam create = {};
    create.ability = kKFABasicBeauty;
    void* handle = keloFenxCreate(&create);
    const KeloFenxInitParam init = {};
    if (steps > 0) keloFenxInit(handle, &init);
    if (steps > 1) keloFenxUninit(handle);
    algos_.calls.clear();
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
    EXPECT_THAT(algos_.calls, ElementsAre("fenx_beauty.destroy"));
  }
}

TEST_F(KeloFenx, exceptionsStayInside) {
  KeloFenxCreateParam create = {};
  create.ability = kKFAGtrMask | kKFABokehMask;
  // The gtr object already exists when the bokeh object throws, so the failed creation has to
  // destroy it again.
  algos_.throws = "fenx_bokeh.create";
  EXPECT_EQ(keloFenxCreate(&create), nullptr);
  EXPECT_EQ(algos_.calls.back(), "fenx_gtr.destroy");

  algos_.throws.clear();
  start(create.ability);
  KeloFenxPreProcParam stage = {sizeof stage, kFenxStagePreProc};
  algos_.throws = "fenx_bokeh.doPreProcess";
  EXPECT_EQ(keloFenxRunStage(handle_, kFenxStagePreProc, &stage), kFenxFailed);
  algos_.throws = "fenx_gtr.destroy";
  // The exchange empties handle_ before the call, so the fixture's destructor doesn't destroy the
  // handle a second time.
  EXPECT_EQ(keloFenxDestroy(std::exchange(handle_, nullptr)), kFenxOk);
}

// Frames go on until 100 aborts have reached the fakes, and an aborted frame still gives kFenxOk.
// The uninit runs while the other thread is still aborting, so an abort has to be harmless in that
// state too; the handle is destroyed only after the join.
TEST_F(KeloFenx, framesAreAbortedFromAnotherThread) {
  start(kKFAGtrMask);
  GuardedImage image(kPixelNV21, 64, 64);
  std::atomic<bool> done = false;
  std::thread aborter([&] {
    while (!done) keloFenxAbort(handle_);
  });
  KeloFenxProcParam frame = frameOf(*image, *image);
  while (algos_.aborts < 100) EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
  EXPECT_EQ(keloFenxUninit(handle_), kFenxOk);
  done = true;
  aborter.join();
}

// Each creation sets the process's logging and worker pool anew, here 20 times from 4 threads at
// once. Destroying null gives kFenxBadArgument, so the expected kFenxOk also proves that the
// handle was made.
TEST_F(KeloFenx, handlesAreMadeOnSeveralThreads) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      const KeloFenxCreateParam create = {};
      for (int n = 0; n < 5; ++n) EXPECT_EQ(keloFenxDestroy(keloFenxCreate(&create)), kFenxOk);
    });
  for (std::thread& thread : threads) thread.join();
}

TEST(KeloFenxVersion, isOneRecord) {
  const VVersion2* version = keloFenxGetVersion();
  EXPECT_EQ(version, keloFenxGetVersion());
  EXPECT_THAT(version->version, ElementsAre(1, 0, 0, 9));
  EXPECT_STREQ(version->name, "libkelo_fenx V1.0.0.9");
}

}  // namespace
}  // namespace kelo
