// Portraits through the main interface with the library's own abilities, judged by their pixels.
#include <gtest/gtest.h>

#include <array>

#include "fenx/base/image_descriptor.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;

class Road : public ::testing::Test {
 protected:
  Road() {
    const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty | kKFAMakeup};
    const KeloFenxInitParam init = {};
    handle_ = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle_, &init), kFenxOk);
    params_.skinColor = 50;
  }
  ~Road() override { EXPECT_EQ(keloFenxDestroy(handle_), kFenxOk); }

  // How many luma pixels of each eye a frame changes, from the picture's left to its right.
  std::array<int, 4> changedEyes(const KeloFenxFaces& wanted = {nullptr, -1, nullptr}) {
    GuardedImage image = pair_.nv21(), before = pair_.nv21();
    KeloFenxProcParam frame = {
        .srcImg = VImage2VImageF(*image), .uiZoom = 1, .faces = wanted, .beautyParams = &params_};
    frame.dstImg = frame.srcImg;
    EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
    EXPECT_TRUE(image.intact());
    std::array<int, 4> changes = {};
    for (int y = 0; y < image->i32Height; ++y)
      for (int x = 0; x < image->i32Width; ++x)
        changes[4 * x / image->i32Width] += plane(*image).row(y)[x] != plane(*before).row(y)[x];
    return changes;
  }

  testing::LogCapture log_;
  Portrait pair_{1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}}};
  const zapt::ScriptFile script_{zapt::scriptOf(pair_)};
  KeloFenxBeautyParams params_ = {};
  void* handle_ = nullptr;
};

constexpr std::array<int, 4> kNone = {};

TEST_F(Road, levelsGoToTheirFaceAndLastForOneFrame) {
  params_.basicBeautyNum = 2;
  params_.basicBeauty[1] = {.eyeShine = 80, .irisShine = 80};
  // Makeup would brighten the eyes, but this library has none yet.
  params_.makeupNum = 2;
  params_.makeup[1].eyeBrighten = 1;
  const std::array<int, 4> second = changedEyes();
  EXPECT_EQ(second[0] + second[1], 0);
  EXPECT_GT(second[2], 30);
  EXPECT_GT(second[3], 30);

  params_.basicBeautyNum = 1;
  EXPECT_EQ(changedEyes(), kNone);
  params_.basicBeauty[0] = {.eyeClarity = 100};
  EXPECT_EQ(changedEyes(), kNone) << "clarity alone, without any shine";
  params_.basicBeauty[0] = {.eyeShine = 80};
  const std::array<int, 4> first = changedEyes();
  EXPECT_GT(first[0], 30);
  EXPECT_GT(first[1], 30);
  EXPECT_EQ(first[2] + first[3], 0);
  EXPECT_EQ(log_.count("ozkflrot"), 0);
}

TEST_F(Road, entriesFollowTheOrderOfDetection) {
  params_.basicBeautyNum = 1;
  params_.basicBeauty[0] = {.eyeShine = 80};
  const int32_t rightThenLeft[] = {800, 200, 1000, 400, 200, 200, 400, 400};
  const std::array<int, 4> both = changedEyes({rightThenLeft, 2, nullptr});
  EXPECT_GT(both[0], 30);
  EXPECT_EQ(both[2], 0);
  const std::array<int, 4> right = changedEyes({rightThenLeft, 1, nullptr});
  EXPECT_EQ(right[0], 0);
  EXPECT_GT(right[2], 30);
}

}  // namespace
}  // namespace kelo
