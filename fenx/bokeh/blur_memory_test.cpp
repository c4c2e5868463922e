// Photos for whose blur memory runs out: each allocation fails in turn.
#include <gtest/gtest.h>

#include "fenx/base/image_descriptor.h"
#include "standins/calls/calls.h"
#include "standins/zapt/script_file.h"
#include "testing/failing_memory.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::samePixels;

class BlurOutOfMemory : public ::testing::Test {
 protected:
  void* createHandle(int32_t bokehMode) {
    const KeloFenxCreateParam create = {.logLevel = 1, .bokehMode = bokehMode, .ability = kKFABokehMask};
    const KeloFenxInitParam init = {};
    void* handle = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle, &init), kFenxOk);
    return handle;
  }

  int32_t take(void* handle, GuardedImage& photo) {
    // The photo is processed in place, so each take starts by copying the sharp source over the
    // last result.
    copyPlanes(*source_, *photo);
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*photo),
                               .companionType = kFenxCompanionPair,
                               .companionIn = VImage2VImageF(*companionSource_),
                               .companionOut = VImage2VImageF(*companion_),
                               .uiZoom = 1,
                               .bokehParams = &wishes_};
    frame.dstImg = frame.srcImg;
    return keloFenxProcess(handle, &frame);
  }

  // Without memory for its masks a photo may be blurred in another way.
  void failEachAllocation(int32_t bokehMode) {
    void* handle = createHandle(bokehMode);
    GuardedImage expected(kPixelNV21, kWidth, kHeight), photo(kPixelNV21, kWidth, kHeight);
    for (int i = 0; i < 2; ++i) ASSERT_EQ(take(handle, expected), kFenxOk);  // the first also opens what lasts
    // If the blur did nothing, every later comparison would pass without meaning, so both pictures
    // must differ from their sources.
    ASSERT_FALSE(samePixels(plane(*expected), plane(*source_)));
    ASSERT_FALSE(samePixels(plane(*companion_), plane(*companionSource_)));
    GuardedImage expectedCompanion(kPixelNV21, kWidth / 2, kHeight / 2);
    // Each take writes to the same companion, so the good result needs a copy of its own.
    copyPlanes(*companion_, *expectedCompanion);
    const auto isWhole = [&] {
      return samePixels(plane(*photo), plane(*expected)) && samePixels(plane(*companion_), plane(*expectedCompanion));
    };
    const KeloFenxBokehParams wishes = wishes_;
    int reported = 0;
    // Each round lets another allocation fail, until a round gets through with all its memory.
    for (testing::FailingMemory memory; memory.nextRound();) {
      wishes_ = wishes;
      const int32_t result = memory.during([&] { return take(handle, photo); });
      reported += result == kFenxOutOfMemory;
      // There is no third outcome: either the lack of memory is reported, or photo and companion
      // both equal the undisturbed result.
      EXPECT_TRUE(result == kFenxOutOfMemory || (result == kFenxOk && isWhole())) << result;
      EXPECT_TRUE(photo.intact());
      // The libraries' handles must be closed in the failing rounds too.
      EXPECT_EQ(standins::livingHandles(), 0);
    }
    // Shows that the failures really reached the code. With none reported, the loop alone would
    // also pass.
    EXPECT_GT(reported, 5);
    EXPECT_TRUE(isWhole()) << "the last round has all that it needs";
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
  }

  static constexpr int kWidth = 100, kHeight = 124;  // masks and depth differ in size
  testing::Portrait portrait_{kWidth, kHeight, {{{48, 54}, 30}}};
  GuardedImage source_ = portrait_.nv21();
  GuardedImage companionSource_ = testing::Portrait{kWidth / 2, kHeight / 2, {{{24, 27}, 15}}}.nv21();
  GuardedImage companion_{kPixelNV21, kWidth / 2, kHeight / 2};
  const zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  std::vector<uint8_t> packet_ = std::vector<uint8_t>(1 << 20);
  KeloFenxBokehParams wishes_ = {.intensity = 100};
};

TEST_F(BlurOutOfMemory, isReportedAndTheNextPhotoIsWhole) {
  for (const int32_t depthType : {2, 5, 6}) {
    SCOPED_TRACE(depthType);
    wishes_.depthType = depthType;
    // The shape is 1 for type 6 and 0 for the others. As bokehType stays 0, this leads through
    // blurCompanionAtPhotoSize() and its extra image.
    wishes_.spotTemplet.spotShape = depthType == 6;  // for which the companion is enlarged
    failEachAllocation(0);
  }
}

TEST_F(BlurOutOfMemory, leavesAStoredPhotoWhole) {
  // One photo is taken in mode 0 with the packet attached. The rounds then run in mode 1 on a new
  // handle with the same packet, which therefore has to stay a member and keep its size.
  wishes_.depthType = 5;
  wishes_.depthData.data[0] = packet_.data();
  wishes_.depthData.size[0] = static_cast<uint32_t>(packet_.size());
  void* handle = createHandle(0);
  GuardedImage photo(kPixelNV21, kWidth, kHeight);
  ASSERT_EQ(take(handle, photo), kFenxOk);
  ASSERT_EQ(keloFenxDestroy(handle), kFenxOk);
  failEachAllocation(1);
}

}  // namespace
}  // namespace kelo
