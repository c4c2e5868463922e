// A camera service keeps its handle for days.
#include <gmock/gmock.h>
#include <malloc.h>

#include "fenx/base/image_descriptor.h"
#include "standins/calls/calls.h"
#include "standins/mempool/counting_pool.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

#ifdef __SANITIZE_ADDRESS__
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace kelo {
namespace {

size_t heldBytes() {
#ifdef __SANITIZE_ADDRESS__
  return __sanitizer_get_current_allocated_bytes();
#else
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
#endif
}

TEST(Handle, doesntGrowWithItsFrames) {
  constexpr size_t kWarmUp = 5, kFrames = 25;
  testing::LogCapture log;
  std::vector<testing::Portrait> portraits;
  for (int i = 0; i < 5; ++i) {
    const int width = 96 + 32 * i, height = 256 - 32 * i;
    portraits.emplace_back(width, height, std::vector<testing::FacePlace>{{{width * 0.5f, height * 0.5f}, 50}});
  }
  const KeloFenxBeautyParams beauty = {
      .lut = SKIN_TABLES, .skinWhiten = 50, .skinColor = 60, .basicBeautyNum = 1, .basicBeauty = {{.eyeShine = 80}}};
  const KeloFenxGtrParams retouch = {.useEffectCfg = 1, .gtrParamNum = 1, .simpleParam = {{.skinSoften = 50}}};
  const KeloFenxBokehParams blur = {.depthType = 6, .intensity = 50};
  int pool;  // which ends the program when a block is released to another one
  const KeloFenxCreateParam create = {.memAllocator = &pool, .ability = kKFABasicBeauty | kKFAGtrMask | kKFABokehMask};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  ASSERT_EQ(keloFenxInit(handle, &init), kFenxOk);
  const auto processFrames = [&](size_t count) {
    for (size_t i = 0; i < count; ++i) {
      testing::Portrait& portrait = portraits[i % portraits.size()];
      const zapt::ScriptFile script(zapt::scriptOf(portrait));
      testing::GuardedImage photo = portrait.nv21();
      KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*photo),
                                 .uiZoom = 1,
                                 .faces = {nullptr, -1, nullptr},
                                 .beautyParams = &beauty,
                                 .bokehParams = &blur,
                                 .gtrParams = &retouch};
      frame.dstImg = frame.srcImg;
      ASSERT_EQ(keloFenxProcess(handle, &frame), kFenxOk);
      standins::takeCalls();
      log.clear();
    }
  };
  processFrames(kWarmUp);
  constexpr size_t kSmallMask = 64 * 64;  // one that stays of each frame would be too much
  // Threads keep some freed memory for themselves, which may look like growth once or twice, but not for ever.
  bool grows = true;
  for (int round = 0; round < 4 && grows; ++round) {
    const size_t before = heldBytes();
    processFrames(kFrames);
    grows = heldBytes() >= before + kFrames * kSmallMask;
  }
  EXPECT_FALSE(grows);

  // Nor does a copy of the last photo stay: only its masks do.
  constexpr int kWidth = 900, kHeight = 1200;
  portraits.clear();
  portraits.emplace_back(kWidth, kHeight);
  const size_t before = heldBytes();
  processFrames(1);
  EXPECT_LT(heldBytes(), before + size_t{2} * kWidth * kHeight);
  EXPECT_FALSE(liveBlocks(&pool).empty());
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
  EXPECT_THAT(liveBlocks(&pool), ::testing::IsEmpty());
}

}  // namespace
}  // namespace kelo
