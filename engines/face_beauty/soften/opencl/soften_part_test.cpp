/*
 * Compares the soften on the graphics processor with the one on the main processor, and makes
 * chosen OpenCL calls and allocations fail on the way. A Scene takes a portrait through masks,
 * light curves and colours, so that SoftenBand and softenPart can start from equal frames. Results
 * are judged by their differences, both from the picture before the soften and from each other: up
 * to 2 a sample between the processors, and none after a fall-back. Failures and the log level
 * stay set until they are taken back, so each test that sets them resets them.
 */
#include "engines/face_beauty/soften/opencl/soften_part.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <set>
#include <string>

#include "engines/face_beauty/soften/band.h"
#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/masks/skin_masks.h"
#include "engines/face_beauty/soften/opencl/commands.h"
#include "engines/face_beauty/soften/parameters.h"
#include "engines/face_beauty/soften/soften_feature.h"
#include "engines/face_beauty/soften/soften_image.h"
#include "engines/face_beauty/testing/frame.h"
#include "engines/skin_color/lab/measure.h"
#include "imagelib/base/symbol_library.h"
#include "standins/opencl/failures.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestFrame;

// A portrait in veiled light on its way through the soften, on as many levels as a large photo has. Its skin gets a
// target colour.
struct Scene {
  Scene(int width, int height, const SkinSoftenParam& param) : portrait(width, height), picture(portrait) {
    // The veil takes samples of 0 to 255 into 60 to 251, so that nothing is dark any more. The
    // picture from before the soften gets it too, or the veil itself would count as a change.
    for (const VImage& image : {*picture.image, *picture.before})
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
          plane(image).row(y)[x] = static_cast<uint8_t>(60 + plane(image).row(y)[x] * 3 / 4);
    picture.settings.skinColors[0] = kSkinColorLabDefaults;
    EXPECT_TRUE(
        measureSkin({*portrait.rgb, picture.faces, maskOf(*portrait.skin)}, picture.settings.skinColors, skinColor)
            .ok());
    beauty.people = beauty.mattedPeople = maskOf(*portrait.person);
    // Points into this scene, so a scene must stay where it was made.
    beauty.skinColorLab = &skinColor;
    frame.param = param;
    frame.param.faceSoftenLevel.fill(100);
    // The masks come first because the curves are measured on their spots, and the colours are
    // prepared from the frame that has both.
    EXPECT_TRUE(makeSkinMasks(frame).ok());
    EXPECT_TRUE(measureLightCurves(frame.image(), *frame.masks.spots, frame.curves).ok());
    EXPECT_TRUE(colors.prepare(frame).ok());
  }

  // The order matters: picture is built from portrait, beauty from picture and frame from beauty.
  Portrait portrait;
  TestFrame picture;
  LabSkin skinColor;
  BeautyFrame beauty = picture.get();
  SoftenFrame frame = {.beauty = beauty, .param = {}, .masks = {}};
  SoftenColors colors;
};

// A shorter side of 3000 has a binary logarithm of 11.55, which rounds to 12 and gives all five
// levels. So level 100 counts in full instead of being held at 75, and a small scene still works
// on five levels.
SkinSoftenParam ofLargePhoto(int level) { return softenParamOf(level, {}, 4000, 3000); }

SkinSoftenParam everyStage() {
  SkinSoftenParam param = ofLargePhoto(100);
  // The full document has 0 here, so at level 100 this filter would not run.
  param.softenLevel[1] = 60;
  param.cfLevel[2] = 100;
  param.bUsingDeBlackHead = param.bUsingAddTexture = param.bUsingDeCoarseTex = true;
  param.sharpenLevel[1] = 50;
  param.addtextureLevel[2] = 50;
  return param;
}

// By the sum of all differences, and the largest.
std::pair<int64_t, int> difference(const VImage& a, const VImage& b) {
  int64_t sum = 0;
  int largest = 0;
  // Luma and colours both count. The sizes are taken from a, so b must be at least as large.
  for (int i = 0; i < 2; ++i)
    for (int y = 0; y < plane(a, i).height; ++y)
      for (int x = 0; x < plane(a, i).width; ++x) {
        const int difference = std::abs(plane(a, i).row(y)[x] - plane(b, i).row(y)[x]);
        sum += difference;
        largest = std::max(largest, difference);
      }
  return {sum, largest};
}

TEST(SoftenPartCL, isWhatTheBandsAre) {
  std::filesystem::current_path(OPENCL_FOLDER);
  for (const SkinSoftenParam& param : {ofLargePhoto(50), ofLargePhoto(100), everyStage()}) {
    // One scene for each processor, since both soften their frame in place.
    Scene one(320, 240, param), other(320, 240, param);
    // With five levels a pixel of the coarsest covers 16 of the frame, so left and top are
    // multiples of 16. Right and bottom are not, and the part ends before the frame does.
    const VRECT part = {32, 16, 290, 238};
    SoftenBand band;
    ASSERT_GT(one.colors.flare().strength, 0);
    ASSERT_TRUE(band.soften(one.frame, one.frame.image(), one.colors, part).ok());
    band.write(one.frame.image());
    ASSERT_TRUE(softenPart(SkinSoftenCL::shared(), other.frame, other.colors, part).ok());
    EXPECT_TRUE(other.picture.image.intact());
    const int64_t changes = difference(*one.picture.image, *one.picture.before).first;
    const auto [differences, largest] = difference(*one.picture.image, *other.picture.image);
    // First the soften must have done enough for a comparison to mean something. Then all
    // differences together stay below a hundredth of it: with changes of 20000, below 200.
    EXPECT_GT(changes, 15000);
    EXPECT_LT(differences, changes / 100);
    EXPECT_LE(largest, 2);
  }
}

// The switch for failures takes a function's name and a count of calls, and a null name ends them.
// The number of living objects shows whether something was left behind.
struct TestLibrary : SymbolLibrary {
  TestLibrary() : SymbolLibrary("libOpenCL.so") {}
  KELO_SYMBOL(failOpenCL);
  KELO_SYMBOL(openCLObjects);
};

TEST(SoftenPartCL, failuresLeaveTheFrameAsItIs) {
  std::filesystem::current_path(OPENCL_FOLDER);
  const TestLibrary library;
  ASSERT_TRUE(library.complete());
  SkinSoftenParam param = everyStage();
  param.customPyramid = 3;
  Scene scene(96, 72, param);
  const VImage &image = *scene.picture.image, &before = *scene.picture.before;

  // Softening succeeds without these, so their failure must not reach the status.
  const std::set<std::string> spared = {"clGetDeviceInfo",          "clGetProgramBuildInfo",   "clRetainMemObject",
                                        "clGetKernelWorkGroupInfo", "clGetEventProfilingInfo", "clFlush"};
  const auto check = [&](const std::string& function, int calls) {
    copyPlanes(before, image);
    const int32_t objects = library.openCLObjects();
    library.failOpenCL(function.c_str(), calls);
    Status status;
    {
      // A processor of its own instead of the shared one, so that its set-up and its release both
      // happen while the function fails.
      SkinSoftenCL processor;
      status = softenPart(processor, scene.frame, scene.colors, {0, 0, 96, 72});
    }
    library.failOpenCL(nullptr, 0);
    const bool releases = function.starts_with("clRelease");
    // A failed release does not spoil the result, but its objects may stay. Any other failure must
    // leave no object, and the picture changes exactly when the status is ok.
    EXPECT_EQ(status.ok(), releases || spared.contains(function)) << function;
    EXPECT_EQ(difference(image, before).first > 0, status.ok()) << function;
    EXPECT_TRUE(releases || library.openCLObjects() == objects) << function;
  };
// Turns the list of functions into their names, so a function that is added there is tested here
// as well.
#define NAME(result, name, parameters, arguments) #name,
  for (const char* function : {KELO_OPENCL_FUNCTIONS(NAME)}) check(function, 0);
  for (const char* function : {"clCreateImage", "clSetKernelArg", "clEnqueueMapImage", "clEnqueueUnmapMemObject",
                               "clEnqueueCopyImage", "clEnqueueNDRangeKernel"})
    check(function, 5);
}

TEST(SoftenPartCL, theSwitchChoosesTheProcessor) {
  std::filesystem::current_path(OPENCL_FOLDER);
  const TestLibrary library;
  const auto soften = [](Portrait& portrait, bool onGraphics) {
    auto picture = std::make_unique<TestFrame>(portrait);
    picture->people = maskOf(*portrait.person);
    picture->settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 75});
    picture->settings.advancedSoften = {.bEnAdvancedOption = 1, .bEnableGPUProcess = onGraphics};
    EXPECT_TRUE(picture->run(kSoftenFeature).ok());
    return picture;
  };
  Portrait portrait(320, 240);
  const testing::LogCapture log;
  setEngineLogLevel(kLogProgress);
  const auto expected = soften(portrait, false);
  // The main processor runs first, while the log has no events yet; afterwards this count would
  // say nothing about it.
  EXPECT_EQ(log.count("[SkinSoftenCL] Event["), 0);
  const auto whole = soften(portrait, true);
  EXPECT_GT(log.count("[SkinSoftenCL] Event["), 10);
  library.failOpenCL("clEnqueueNDRangeKernel", 5);
  const auto fallenBack = soften(portrait, true);
  setEngineLogLevel(kLogFailures);
  library.failOpenCL(nullptr, 0);
  EXPECT_EQ(log.count("clEnqueueNDRangeKernel"), 1);
  EXPECT_EQ(log.count("SkinSoften Fallback CPU!"), 1);
  EXPECT_GT(difference(*expected->image, *expected->before).first, 1000);
  EXPECT_LE(difference(*whole->image, *expected->image).second, 2);
  // Exactly equal, which needs a frame that the failed attempt has not touched.
  EXPECT_EQ(difference(*fallenBack->image, *expected->image).second, 0);
}

TEST(SoftenPartCL, whateverAllocationFailsThePhotoIsSoftened) {
  std::filesystem::current_path(OPENCL_FOLDER);
  const TestLibrary library;
  library.failOpenCL("clBuildProgram", 0);  // whose compiler would make millions of them
  // Nothing is expected of the status here, only that set-up and finish get through each failed
  // allocation.
  for (testing::FailingMemory memory; memory.nextRound();)
    memory.during([] {
      SkinSoftenCL processor;
      CommandsCL(processor).finish();
    });
  library.failOpenCL(nullptr, 0);

  SkinSoftenParam param = everyStage();
  param.customPyramid = 3;
  param.bEnableGpuPro = true;
  Scene scene(96, 72, param);
  const VImage &image = *scene.picture.image, &before = *scene.picture.before;
  ASSERT_TRUE(softenImage(scene.frame, scene.colors).ok());
  testing::GuardedImage expected = scene.portrait.nv21();
  // Kept apart, because every round sets the scene's image back and softens it again.
  copyPlanes(image, *expected);
  for (testing::FailingMemory memory(13); memory.nextRound();) {
    copyPlanes(before, image);
    EXPECT_TRUE(memory.during([&] { return softenImage(scene.frame, scene.colors); }).ok());
    // The tolerance is that between the processors, since a round may end on either of them.
    EXPECT_LE(difference(image, *expected).second, 2);
  }
}

}  // namespace
}  // namespace kelo
