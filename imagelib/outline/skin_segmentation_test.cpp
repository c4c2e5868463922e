// What the segmentation library is shown, and what becomes of its answers.
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "kelo/outline.h"
#include "phone/hairskinseg.h"
#include "phone/ozk_cv.h"
#include "testing/failing_threads.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace {

// Each test sets this to a lambda that plays the library for one picture. It is a global, and the
// lambdas capture locals by reference, so a test has to install its own before anything is
// processed.
std::function<int32_t(const VImage&, HairSkinSegOutput&)> answer;
// Goes up in create and down in destroy, so 0 at the end of a test shows that handles were given
// back after failures too. Its address also serves as the non-null handle.
int openHandles = 0;

}  // namespace

// In place of the library's own.
void* keloHairSkinSegCreate() { return &++openHandles; }
int32_t keloHairSkinSegSetParam(void*, uint32_t, const int32_t*) { return 0; }
int32_t keloHairSkinSegInit(void*) { return 0; }
int32_t keloHairSkinSegProcess(void*, const VImage* image, HairSkinSegOutput* output) {
  return answer(*image, *output);
}
int32_t keloHairSkinSegUninit(void*) { return 0; }
// With a single handle open this returns 0, the same value the other calls give.
int32_t keloHairSkinSegDestroy(void**) { return --openHandles; }

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// The sides are left, top, right and bottom in quarters, the last two exclusive: {3, 0, 4, 4} is
// the rightmost column.
struct Quarter {
  int angle;
  VRECT part;  // of a picture of 4 x 4
};

// A bright quarter along one side; the library calls bright pixels in the top quarter skin.
TEST(SkinSegmentation, LibrarySeesAnUprightFace) {
  std::vector<uint8_t> found;
  // The output only points at the samples, so found is declared outside the lambda to outlive the
  // call.
  answer = [&](const VImage& image, HairSkinSegOutput& output) {
    EXPECT_EQ(image.u32PixelArrayFormat, kPixelNV21);
    found.assign(320 * 320, 0);
    // Only the top 80 of 320 rows are looked at. A picture turned the wrong way has its bright
    // part elsewhere and gives a mask that fails the comparison below.
    for (int i = 0; i < 80 * 320; ++i) found[i] = plane(image).row(i / 320)[i % 320] > 128 ? 255 : 0;
    output.results[0] = {kPixelGray, 320, 320, 0, {found.data()}, {320}};
    output.resultCount = 1;
    return 0;
  };
  void* const tasks = ozkMultithreadInit(nullptr, 1);
  for (const auto& [angle, part] :
       {Quarter{0, {0, 0, 4, 1}}, Quarter{90, {0, 0, 1, 4}}, Quarter{180, {0, 3, 4, 4}}, Quarter{270, {3, 0, 4, 4}}})
    for (const int unit : {80, 100}) {  // the first gives the size that the library takes
      SCOPED_TRACE(::testing::Message() << angle << " degrees, " << 4 * unit << " pixels");
      GuardedImage image(kPixelNV21, 4 * unit, 4 * unit);
      // Luma 30 lies below the threshold of 128 and the later 200 above it; 128 in the second
      // plane is neutral colour.
      image.fill(0, 30).fill(1, 128);
      for (int y = part.top * unit; y < part.bottom * unit; ++y)
        std::fill_n(plane(*image).row(y) + part.left * unit, (part.right - part.left) * unit, 200);
      // Neither square nor of the library's size, so the answer must be both turned back and
      // scaled. A quarter is 16 columns or 8 rows here.
      GuardedBlock<uint8_t> mask(64, 32);
      VSegRot_TaskRec task;
      int64_t id;
      ASSERT_EQ(
          VSegRot_BasedOutlineAndAngle_AddTask(nullptr, tasks, image.get(), mask.get(), nullptr, &task, angle, &id),
          kOk);
      // The result and the mask may be read only after this wait, as the task runs on the pool.
      ozkSynchronizeTask(tasks, static_cast<int32_t>(id));
      ASSERT_EQ(task.i64Result, kOk);
      EXPECT_TRUE(mask.intact());
      for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 64; ++x) {
          const bool bright = x / 16 >= part.left && x / 16 < part.right && y / 8 >= part.top && y / 8 < part.bottom;
          ASSERT_EQ(mask.at(x, y), bright ? 255 : 0) << x << ", " << y;
        }
    }
  // With no task accepted, adding one has to report kOutOfMemory. The limit is global and is
  // therefore lifted again before the pool closes.
  testing::tasksTaken = 0;
  VSegRot_TaskRec task;
  int64_t id;
  EXPECT_EQ(VSegRot_BasedOutlineAndAngle_AddTask(nullptr, tasks, nullptr, nullptr, nullptr, &task, 0, &id),
            kOutOfMemory);
  testing::tasksTaken = INT32_MAX;
  ozkMultithreadUninit(tasks);
  EXPECT_EQ(openHandles, 0);
}

TEST(SkinSegmentation, TakesOnlySoundAnswers) {
  const testing::LogCapture log;
  // At index 1 both masks are set and the second one's 5 is expected, not the larger 9; where the
  // second is 0, the 9 of the first stays.
  uint8_t first[] = {9, 9, 0, 0}, second[] = {0, 5, 5, 0};
  const auto mask = [](uint8_t* samples, int width = 2, int pitch = 2) {
    return VImage{kPixelGray, width, 2, 0, {samples}, {pitch}};
  };
  const struct {
    const char* name;
    // The count is separate from the masks, so that 11 can be claimed without writing past the
    // results.
    int32_t result, count;
    std::vector<VImage> masks;
    int64_t expected;
    std::array<uint8_t, 4> samples;
  } answers[] = {{"two masks", 0, 2, {mask(first), mask(second)}, kOk, {9, 5, 5, 0}},
                 {"nothing found", 0, 0, {}, kOk, {0, 0, 0, 0}},
                 {"failure", 7, 0, {}, 7, {1, 1, 1, 1}},
                 {"more than fit", 0, 11, {}, kInvalidValue, {1, 1, 1, 1}},
                 {"no samples", 0, 2, {mask(first), mask(nullptr)}, kInvalidValue, {1, 1, 1, 1}},
                 {"another size", 0, 2, {mask(first), mask(second, 1)}, kInvalidValue, {1, 1, 1, 1}},
                 {"rows that overlap", 0, 1, {mask(first, 2, 1)}, kInvalidValue, {1, 1, 1, 1}}};
  GuardedImage image(kPixelNV21, 320, 320);
  for (const auto& given : answers) {
    SCOPED_TRACE(given.name);
    answer = [&](const VImage&, HairSkinSegOutput& output) {
      std::copy(given.masks.begin(), given.masks.end(), output.results);
      output.resultCount = given.count;
      return given.result;
    };
    // Starting from 1 tells a mask left alone after an error from one cleared because nothing was
    // found.
    std::array<uint8_t, 4> samples = {1, 1, 1, 1};
    VBLK out = {samples.data(), 2, 2, 2};
    EXPECT_EQ(VSegRot_BasedOutlineAndAngle(nullptr, image.get(), &out, nullptr, 0), given.expected);
    EXPECT_EQ(samples, given.samples);
  }
  VBLK out = {first, 2, 2, 2};
  EXPECT_EQ(VSegRot_BasedOutlineAndAngle(nullptr, image.get(), &out, nullptr, 45), kDisabled);
  EXPECT_EQ(openHandles, 0);
}

}  // namespace
}  // namespace kelo
