// Faces with numbers that can't be: each costs itself alone, and all else of the photo is as without it.
#include <gtest/gtest.h>

#include "fenx/base/image_descriptor.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;

// Processes the same two faces twice for each case, once with the odd number and once with what it
// should amount to, and expects equal pictures.
TEST(OddNumbers, costTheirFaceAlone) {
  const testing::LogCapture log;
  testing::Portrait pair(400, 200, {{{100, 100}, 80}, {{300, 100}, 80}});
  const std::string faces = zapt::scriptOf(pair);
  zapt::ScriptFile script("");
  const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty | kKFAMakeup | kKFAShape};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  ASSERT_EQ(keloFenxInit(handle, &init), kFenxOk);
  KeloFenxBeautyParams beauty = {.skinColor = 50, .basicBeautyNum = 2, .shapeNum = 2, .makeupNum = 2};
  // Both faces get settings, so the second would be retouched too if its numbers were good.
  for (int i = 0; i < 2; ++i) {
    beauty.basicBeauty[i] = {.eyeShine = 80, .irisShine = 80};
    beauty.shape[i] = {.eyeBig = 60, .facialStereoLight = 60, .facialStereoShadow = 60};
    beauty.makeup[i] = {.lipBeauty = 60, .blush = 60};
  }
  // Writes the script anew before each frame, with the statement behind the description of both
  // faces, where it applies to the last one.
  const auto processed = [&](const char* statement) {
    script.write(faces + statement);  // of the second face
    GuardedImage image = pair.nv21();
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*image), .uiZoom = 1, .beautyParams = &beauty};
    frame.dstImg = frame.srcImg;
    frame.faces.faceNum = -1;
    EXPECT_EQ(keloFenxProcess(handle, &frame), kFenxOk);
    return image;
  };
  // An infinite outline coordinate counts as an invalid outline. Among the confidences NaN counts
  // as 0 and infinity as 1.
  constexpr const char* kCases[][2] = {{"outline 5 -inf", "invalid outline 1"},
                                       {"confidences nan 1 1 1 inf 1 1 1 1 1", "confidences 0 1 1 1 1 1 1 1 1 1"}};
  for (const auto& [odd, without] : kCases) {
    SCOPED_TRACE(odd);
    GuardedImage expected = processed(without), image = processed(odd);
    EXPECT_TRUE(testing::samePicture(*image, *expected));
    // Two untouched pictures would be equal as well, so the result also has to differ from the
    // plain portrait.
    EXPECT_FALSE(testing::samePicture(*image, *pair.nv21())) << "the first face is retouched";
  }
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
}

}  // namespace
}  // namespace kelo
