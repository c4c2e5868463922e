/*
 * Runs the ways to depth on pictures of known content and checks the depth at single pixels, the
 * calls that the phone's libraries hear and the handles left open. A test sets up context_, calls
 * run with a type and reads depthAt, depth_ or standins::takeCalls. Larger depths lie farther
 * away.
 */
#include "fenx/bokeh/depth/depth_sources.h"

#include <gmock/gmock.h>

#include <cmath>
#include <set>

#include "fenx/base/result.h"
#include "fenx/bokeh/depth/spe_depth.h"
#include "fenx/bokeh/testing/depth.h"
#include "phone/depth_units.h"
#include "testing/log_capture.h"
#include "testing/missing_library.h"

namespace kelo {
namespace {

using ::testing::Contains;
using testing::GuardedImage;
using ::testing::HasSubstr;

class DepthSources : public DepthTest {
 protected:
  testing::LogCapture log_;
};

TEST_F(DepthSources, findsThePersonBeforeTheBackgroundOfOnePicture) {
  for (const int32_t type : {kDepthMono, kDepthSingle, kDepthSingleAlias}) {
    SCOPED_TRACE(type);
    ASSERT_TRUE(run(type).ok());
    EXPECT_NEAR(depthAt(88, 75), depthOfDisparity(2000), 10);
    EXPECT_GT(depthAt(25, 5), depthAt(25, 115) + 10);
    EXPECT_GT(depthAt(50, 75), depthAt(78, 75) + 80);
  }
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST_F(DepthSources, theFloorLiesBelowPeopleHoweverThePhoneIsHeld) {
  // far and near are pixels at opposite edges: at 90 degrees the floor is nearest at the right
  // edge, at 180 at the top and at 270 at the left.
  const struct {
    int32_t rotation;
    Pixel far, near;
  } cases[] = {{90, {5, 15}, {155, 15}}, {180, {25, 115}, {25, 5}}, {270, {155, 15}, {5, 15}}};
  for (const auto& [rotation, far, near] : cases) {
    context_.photo.devRotation = rotation;
    ASSERT_TRUE(run(kDepthMono).ok());
    EXPECT_GT(depthAt(far.x, far.y), depthAt(near.x, near.y) + 60) << rotation;
  }
  context_.photo.devRotation = 0;
  ASSERT_TRUE(run(kDepthMono).ok());
  // Upright, the depth may rise by less than 30 from bottom to top, against more than 60 in the
  // cases above.
  EXPECT_LT(depthAt(25, 5), depthAt(25, 115) + 30) << "no feet, no floor";
}

TEST_F(DepthSources, measuresDepthByTwoCameras) {
  takePair();
  // Puts a shift in pixels on the scale where 64 pixels are kMostDisparity, so 16 pixels make a
  // quarter of it.
  const auto depth = [](int pixels) { return depthOfDisparity(pixels * kMostDisparity / 64); };
  for (const int32_t type : {kDepthAIStereo, kDepthAIStereoDisparity, kDepthStereo}) {
    SCOPED_TRACE(type);
    ASSERT_TRUE(run(type).ok());
    // An unchanged type shows that the pair itself was measured, since one camera standing in
    // would leave kDepthMono.
    EXPECT_EQ(depth_.type, type);
    EXPECT_NEAR(depthAt(88, 75), depth(kPersonPixels), 2);
    EXPECT_NEAR(depthAt(140, 75), depth(kWallPixels), 2);
    EXPECT_EQ(plane(*depth_.sparseConf).row(75)[88], 255);
    EXPECT_EQ(depth_.focalLength, kWidth * 7 / 10);
  }
  // No match is possible at these columns, so they must be filled in from the wall and not from
  // the nearer person.
  for (const int x : {60, 2}) EXPECT_NEAR(depthAt(x, 75), depth(kWallPixels), 2) << "where only one camera sees it";
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST_F(DepthSources, monoDepthHasALensOfItsOwn) {
  // The focal length is 7/10 of the photo's width and rectifyFB five times that: 200 gives 140 and
  // 700, 300 gives 210 and 1050.
  const struct {
    int32_t width;
    double rectifyFB;
    int32_t focalLength;
  } cases[] = {{200, 700, 140}, {300, 1050, 210}};
  takePair();  // whose size is another one
  for (const auto& expected : cases) {
    GuardedImage photo(kPixelNV21, expected.width, 100);
    context_.photo.dstImg = VImage2VImageF(*photo);
    ASSERT_TRUE(run(kDepthMono).ok());
    EXPECT_EQ(depth_.rectifyFB, expected.rectifyFB);
    EXPECT_EQ(depth_.focalLengthFromMono, expected.focalLength);
  }
}

TEST_F(DepthSources, tellsThePhoneWhichDepthIsWanted) {
  takePair();
  // Each row is a run of its own that looks for one call, hence the repeated types. For
  // kDepthSingle the scenes 0, 1 and 3 turn into 2, 3 and 4, while kDepthSingleAlias turns scene 3
  // into 5.
  const struct {
    int32_t type, scene;
    const char* call;
  } cases[] = {{kDepthStereo, 0, "mode 0"},
               {kDepthAIStereo, 0, "mode 1"},
               {kDepthAIStereo, 0, "keloAIRefineSetParam 4: 0"},
               {kDepthAIStereoDisparity, 0, "mode 2"},
               {kDepthAIStereoDisparity, 0, "keloAIRefineSetParam 4: 1"},
               {kDepthMono, 0, "mode 2"},
               {kDepthMono, 0, "keloAIRefineSetParam 4: 1"},
               {kDepthMono, 0, "keloMonoDepthInit 160x120 of 17, zoom 1.0, rotation 0"},
               {kDepthSingle, 0, "keloAIDepthSetParam 0: 2"},
               {kDepthSingle, 0, "keloAIDepthGetResult"},
               {kDepthSingle, 1, "keloAIDepthGetFocal"},
               {kDepthSingle, 1, "keloAIDepthSetParam 0: 3"},
               {kDepthSingle, 3, "keloAIDepthSetParam 0: 4"},
               {kDepthSingleAlias, 3, "keloAIDepthSetParam 0: 5"},
               {kDepthSingleAlias, 3, "keloAIDepthSetParam 8: 160x120 of 9"}};
  for (const auto& [type, scene, call] : cases) {
    context_.wishes.bokehScene = scene;
    ASSERT_TRUE(run(type).ok());
    EXPECT_THAT(standins::takeCalls(), Contains(HasSubstr(call))) << type;
  }
}

TEST_F(DepthSources, librariesGetPlacesInThePictureThatTheySee) {
  GuardedImage half(kPixelNV21, kWidth / 2, kHeight / 2);
  half.fill(0, 100).fill(1, 128);
  context_.photo.companionType = kFenxCompanionSDR;
  context_.photo.companionIn = VImage2VImageF(*half);
  // The companion is half as large as the photo, so 80,60 must reach the libraries as 40,30, and
  // the person's box is halved as well.
  context_.wishes.focusPtX = depth_.focusPoint.x = 80;
  context_.wishes.focusPtY = depth_.focusPoint.y = 60;
  context_.people.matteBox = kPerson;
  for (const auto& [type, call] : {std::pair(kDepthMono, "RUDADualCamCVRefineInit rotation 0, focus 40,30"),
                                   {kDepthMono, "box 32 to 56, focus 40,30"},
                                   {kDepthSingle, "rotation 0, focus 40,30"}}) {
    ASSERT_TRUE(run(type).ok());
    EXPECT_THAT(standins::takeCalls(), Contains(HasSubstr(call))) << type;
  }
}

// Every call that a way to depth makes fails in turn.
TEST_F(DepthSources, survivesEveryFailureOfThePhone) {
  takePair();
  // Adds the call that shows the photo to the network, so that this one is made to fail too.
  context_.stereo.param.depthCorrectByFusion = 1;
  std::set<std::string> failed;
  for (const int32_t type : {kDepthStereo, kDepthAIStereo, kDepthSingle, kDepthSingleAlias, kDepthMono}) {
    ASSERT_TRUE(run(type).ok());
    for (const std::string& call : standins::takeCalls()) {
      if (!failed.insert(call).second) continue;
      SCOPED_TRACE(call);
      standins::failCalls(call);
      const int32_t result = fenxResultOf(run(type));
      EXPECT_THAT(result, ::testing::AnyOf(kFenxOk, kFenxFailed, kFenxWrongState, standins::kForcedFailure));
      // The type still being the one asked for means that no other way took over, so the failure
      // of a Process call must reach the caller unchanged. Where a pair gave way to one camera,
      // the type is kDepthMono and the run may succeed.
      const bool isVital = call.find("Process") != std::string::npos && depth_.type == type;
      if (isVital) {
        EXPECT_EQ(result, standins::kForcedFailure);
      }
      EXPECT_EQ(standins::livingHandles(), 0);
    }
    standins::failCalls("");
    EXPECT_TRUE(run(type).ok()) << "the next photo";
    standins::takeCalls();
  }
}

TEST_F(DepthSources, oneCameraStandsInForAPair) {
  takePair();
  const struct {
    int32_t type;
    const char* failing;
    const char* missing;
  } cases[] = {{kDepthStereo, "keloDualCamCaptureRectifyProcess", ""},
               {kDepthAIStereo, "keloDualCamCaptureRectifyCreate", ""},
               {kDepthStereo, "", "libkelo_dualcam_depth.so"},
               {kDepthAIStereoDisparity, "", "libkelo_ai_binocular.so"}};
  for (const auto& [type, failing, missing] : cases) {
    // Makes the context look for the library again; one found in an earlier round would hide that
    // it is gone.
    context_.dualCamLibrary = nullptr;
    standins::failCalls(failing);
    const testing::MissingLibrary library(missing);
    ASSERT_TRUE(run(type).ok()) << failing << missing;
    EXPECT_EQ(depth_.type, kDepthMono);
    EXPECT_THAT(standins::takeCalls(), Contains(HasSubstr("keloMonoDepthInit 160x120")));
    EXPECT_NEAR(depthAt(88, 75), depthOfDisparity(2000), 20);
  }
}

TEST_F(DepthSources, disparitiesThatCantBeCostThePairAlone) {
  takePair();
  // None of these fits a disparity of 16 bits: 65536 is one more than the largest value.
  for (const double most : {double{NAN}, double{INFINITY}, -1e30, 65536.0}) {
    standins::setFinding("max disparity", most);
    ASSERT_TRUE(run(kDepthStereo).ok()) << most;
    EXPECT_EQ(depth_.type, kDepthMono) << most;
    EXPECT_NEAR(depthAt(88, 75), depthOfDisparity(2000), 20);
  }
  standins::setFinding("max disparity", 2 * kWidth);  // in parts of pixels
  ASSERT_TRUE(run(kDepthStereo).ok());
  EXPECT_EQ(depth_.type, kDepthStereo);
  standins::setFinding("max disparity", {});
}

TEST_F(DepthSources, aPairNeedsItsCalibration) {
  takePair();
  context_.stereo.calibration.clear();
  KeloFenxCalibInfo& info = context_.stereo.param.calibInfo;
  info.calibPath[0] = 'a';
  EXPECT_EQ(run(kDepthAIStereo), Status(Cause::kInvalid)) << "a path without sizes";
  // Bad input is reported as it is and not passed over by turning to one camera.
  EXPECT_EQ(depth_.type, kDepthAIStereo);
  info.cropHeightMaster = kHeight;
  EXPECT_TRUE(run(kDepthAIStereo).ok());
}

TEST_F(DepthSources, saysWhichLibraryThePhoneLacks) {
  const struct {
    int32_t type;
    const char* missing;
    int32_t result;
  } cases[] = {{kDepthMono, "libkelo_mono_depth.so", kFenxOutOfMemory},
               {kDepthMono, "libkelo.airefine.so", kFenxOutOfMemory},
               {kDepthSingle, "libkelo.depth.so", kFenxOutOfMemory},
               // What one camera took needs no library for two.
               {kDepthMono, "libkelo_dualcam_depth.so", kFenxOk},
               {kDepthSingle, "libkelo_dualcam_depth.so", kFenxOk}};
  for (const auto& [type, missing, result] : cases) {
    context_.dualCamLibrary = nullptr;
    const testing::MissingLibrary library(missing);
    EXPECT_EQ(fenxResultOf(run(type)), result) << type << missing;
    EXPECT_EQ(log_.count(std::string("dlopen(") + missing), 1);
    // The last two rows lack the same library, so a message left over from one would be counted
    // again in the other.
    log_.clear();
  }
}

TEST_F(DepthSources, aNetworkForPairsNeedsItsConfiguration) {
  takePair();
  context_.stereo.binocularConfPath.clear();
  // The load fails out of sight, so it comes out in match and, unlike a missing library, does not
  // lead to one camera.
  EXPECT_EQ(run(kDepthAIStereo), Status(Cause::kWrongState));
  EXPECT_EQ(log_.count("binocularConfPath is empty"), 1);
}

TEST_F(DepthSources, blocksAreMatchedWithoutAnyNetwork) {
  takePair();
  const testing::MissingLibrary library("libkelo.airefine.so");
  EXPECT_TRUE(run(kDepthStereo).ok());
}

TEST_F(DepthSources, hearsHowThePhoneMoved) {
  takePair();
  KeloFenxSparseDepthParam& param = context_.stereo.param;
  param.gyroMaster.gyroValidNum = 3;
  param.gyroSlave.gyroValidNum = kFenxMotionSamples;
  param.oisMaster.oisValidNum = 2;
  param.bokehScene = 3;
  ASSERT_TRUE(run(kDepthStereo).ok());
  const std::vector<std::string> calls = standins::takeCalls();
  // The way there and the way back number the same records differently: the master's gyro samples
  // are 8 in one and 7 in the other, the slave's 16 and 13.
  for (const char* call :
       {"RectifySetParam 2: 1", "RectifySetParam 8: 3", "RectifySetParam 16: 128", "RectifySetParam 9: 2",
        "InvRectifySetParam 2: 1", "InvRectifySetParam 7: 3", "InvRectifySetParam 13: 128", "InvRectifySetParam 8: 2"})
    EXPECT_THAT(calls, Contains(HasSubstr(call)));
}

TEST_F(DepthSources, tellsThePhoneAboutPeopleAndFocus) {
  takePair();
  context_.faceRects.count = context_.faceRolls.count = 2;
  context_.people.matteBox = {10, 20, 110, 120};
  depth_.focusPoint = {context_.wishes.focusPtX = 70, context_.wishes.focusPtY = 80};
  ASSERT_TRUE(run(kDepthAIStereo).ok());
  depth_.focusPoint = {};  // is found with the depth
  ASSERT_TRUE(run(kDepthSingle).ok());
  EXPECT_EQ(depth_.focalLength, 3000);
  // Holds the calls of both runs. The second camera gets no faces, since CaptureRecords fills them
  // in for the master only.
  const std::vector<std::string> calls = standins::takeCalls();
  for (const char* call :
       {"RectifySetParam 5: faces 2", "RectifySetParam 6: faces 0", "InvRectifySetParam 5: faces 2",
        "CVRefineInit rotation 0, focus 70,80, faces 2", "photo 160x120 of 18, master 160x120 of 17",
        "faces 2, box 10 to 110, focus 70,80", "depth 160x120 of 9, rotation 0, focus 70,80, faces 2"})
    EXPECT_THAT(calls, Contains(HasSubstr(call)));
}

TEST_F(DepthSources, aPhotoMayWantAnotherWayThanWasBegunForIt) {
  takePair();
  ASSERT_TRUE(measureDepthSize(context_, kWidth, kHeight, depth_).ok());
  depth_.type = kDepthStereo;
  const auto begun = makeSparseDepth(context_, depth_);
  ASSERT_TRUE(begun->init().ok());
  // The source keeps a reference to depth_, so it sees the new type when it processes.
  depth_.type = kDepthAIStereo;
  EXPECT_EQ(begun->process(), Status(Cause::kWrongState)) << "nobody has loaded its network";
  depth_.type = kDepthSingle;
  EXPECT_TRUE(begun->process().ok());
  EXPECT_FALSE(depth_.sparseDisp);
}

TEST_F(DepthSources, showsThePhotoToTheNetworkWhereThatCorrectsItsDepth) {
  takePair();
  for (const int32_t corrects : {0, 1, 2}) {
    context_.stereo.param.depthCorrectByFusion = corrects;
    ASSERT_TRUE(run(kDepthAIStereo).ok());
    const std::vector<std::string> calls = standins::takeCalls();
    EXPECT_EQ(std::ranges::count(calls, "keloAIBinocularSetParam 1: 160x120 of 9"), corrects == 1);
  }
}

TEST_F(DepthSources, leavesOutPathsThatAreTooLong) {
  // Too long a path must arrive as an empty one, not a shortened one, and the runs go on without
  // it.
  context_.settings.aiRefineConfPath = context_.settings.depthConfPath = std::string(256, 'c');
  ASSERT_TRUE(run(kDepthMono).ok());
  ASSERT_TRUE(run(kDepthSingle).ok());
  const std::vector<std::string> calls = standins::takeCalls();
  EXPECT_THAT(calls, Contains("keloAIRefineCreate \"\""));
  EXPECT_THAT(calls, Contains("keloAIDepthInit \"\""));
}

TEST_F(DepthSources, itsModelLoadsWhileTheNextWishesCome) {
  takePair();
  ASSERT_TRUE(measureDepthSize(context_, kWidth, kHeight, depth_).ok());
  for (const int32_t type : {kDepthAIStereo, kDepthMono}) {
    depth_.type = type;
    const auto source = makeSparseDepth(context_, depth_);
    ASSERT_TRUE(source->init().ok());
    // Longer text can make the strings give up their old memory, so a load that had kept pointers
    // to it would read what is gone.
    context_.stereo.binocularConfPath = context_.settings.depthConfPath = "an other one that takes its place.cfg";
    context_.photo.uiZoom = context_.stereo.param.uiZoom = 2;
    // Nobody wants it any more.
  }
  // Both sources were dropped at the end of their rounds, perhaps in the middle of loading, and
  // must have closed what they opened.
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST(SpeDepth, knowsTheLensByTheZoom) {
  const int32_t lengths[] = {1680, 2800, 5600, 3000, 9800, 14000, 3000};
  for (int level = 0; level < 7; ++level) {
    EXPECT_EQ(speFocalLength(4080, 3060, level), lengths[level]);
    EXPECT_EQ(speFocalLength(3060, 3060, level), lengths[level]);
  }
  // Smaller pictures scale the length by the larger of width / 4080 and height / 3060 and drop the
  // fraction: 2800 * 3000 / 3060 = 2745.1 gives 2745. For 1920x1080 the width decides, 5600 * 1920
  // / 4080 = 2635.3, and for 3060x3060 above the height does, which leaves the length whole.
  EXPECT_EQ(speFocalLength(4000, 3000, 1), 2745);
  EXPECT_EQ(speFocalLength(4000, 3000, 0), 1647);
  EXPECT_EQ(speFocalLength(1920, 1080, 2), 2635);
}

}  // namespace
}  // namespace kelo
