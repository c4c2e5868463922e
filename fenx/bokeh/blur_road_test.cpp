// Photos that the main interface takes out of focus, judged by their pixels.
#include <cmath>
#include <set>
#include <utility>

#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/testing/blur.h"
#include "standins/properties/set_property.h"
#include "testing/missing_library.h"

namespace kelo {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

// Adds nothing to BlurTest but a name of its own, under which the tests for pairs can build on it
// too.
class BlurRoad : public BlurTest {};

TEST_F(BlurRoad, theWallMeltsAwayBehindASharpFace) {
  const double before = detail(*photo_, kWall);
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010}) {
    SCOPED_TRACE(pixelFormat(format).name);
    // The second copy stays sharp in the same format. The face is compared with that one, so that
    // a change from the conversion isn't taken for a blur.
    Photo photo = photoIn(format), sharp = photoIn(format);
    ASSERT_EQ(take(photo), kFenxOk);
    EXPECT_LT(detail(*photo, kWall), before / 10);
    // Equal, not just close: the blur may not touch the face.
    EXPECT_EQ(detail(*photo, kFace), detail(*sharp, kFace));
  }
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST_F(BlurRoad, takesAnOddNumberOfRowsAndColumns) {
  Photo photo = photoIn(kPixelNV21);
  frame_.srcImg = VImage2VImageF(*photo);
  // Only the description shrinks, to 479x599. The planes and strides remain those of the even
  // image, so the last row and column lie outside the frame.
  --frame_.srcImg.width;
  --frame_.srcImg.height;
  frame_.dstImg = frame_.srcImg;
  void* handle = createHandle(kKFABokehMask);
  EXPECT_EQ(keloFenxProcess(handle, &frame_), kFenxOk);
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
  EXPECT_TRUE(isBlurred(*photo));
  EXPECT_EQ(detail(*photo, kFace), detail(*photo_, kFace));
}

TEST_F(BlurRoad, findsPeopleHoweverThePhoneIsHeld) {
  const struct {
    int32_t rotation;
    Turn turn;
  } cases[] = {{90, {.quarter = 1}}, {180, {.leftRight = true, .upDown = true}}, {270, {.quarter = -1}}};
  for (const auto& [rotation, turn] : cases) {
    SCOPED_TRACE(rotation);
    showTurned(turn);
    Photo upright = photoIn(kPixelNV21);
    // A quarter turn swaps the sides, so the held photo is 600x480 for 90 and 270 degrees and
    // 480x600 for 180.
    Photo held(kPixelNV21, turn.quarter ? kHeight : kWidth, turn.quarter ? kWidth : kHeight);
    ASSERT_TRUE(turnPicture(*upright, turn, *held).ok());
    frame_.devRotation = rotation;
    EXPECT_EQ(take(held), kFenxOk);
    // Turned back before it is judged, so that the same areas for wall and face serve all the
    // cases.
    ASSERT_TRUE(turnPicture(*held, turn.back(), *upright).ok());
    EXPECT_TRUE(isBlurred(*upright));
    EXPECT_EQ(detail(*upright, kFace), detail(*photo_, kFace));
  }
}

TEST_F(BlurRoad, aLampBecomesADisc) {
  // A white square of 6x6 pixels, in columns 60 to 65 and rows 100 to 105, which puts its middle
  // near 63, 103.
  for (int y = 100; y < 106; ++y) std::fill_n(plane(*photo_).row(y) + 60, 6, uint8_t{255});
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  // Reads the luma at a distance from the lamp's middle, in a direction given in radians.
  const auto at = [&](double angle, double radius) {
    return plane(*photo).row(
        static_cast<int>(103 + radius * std::sin(angle)))[static_cast<int>(63 + radius * std::cos(angle))];
  };
  // Sixteen directions from 0 to 6.0, just short of a full circle. A distance of 8 lies outside
  // the lamp itself, so brightness there comes from the blur, and at 40 the disc must have ended
  // on all sides.
  for (double angle = 0; angle < 6.2; angle += 0.4) {
    EXPECT_GT(at(angle, 8), 170) << angle;
    EXPECT_LT(at(angle, 40), 135) << angle;
  }
}

TEST_F(BlurRoad, theCallerChoosesWhatIsSharpAndHowMuch) {
  const double face = detail(*photo_, kFace), wall = detail(*photo_, kWall);
  wishes_.intensity = 0;
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  // Some loss is allowed at intensity 0, but nine tenths of the detail must remain.
  EXPECT_GT(detail(*photo, kWall), wall * 0.9);

  wishes_.intensity = 100;
  // The focus moves to the wall at the left. An x of 0 with another y still counts as a chosen
  // point.
  wishes_.focusPtX = 0;  // at the edge
  wishes_.focusPtY = 100;
  ASSERT_EQ(take(photo), kFenxOk);
  EXPECT_LT(detail(*photo, kFace), face / 2);
  // The surroundings of the chosen point now stay sharp, while the face, at another depth, loses
  // its detail.
  EXPECT_GT(detail(*photo, {10, 80, 80, 120}), wall * 0.8);

  // The camera's focus area, by the depth that was found in it.
  wishes_.focusPtX = wishes_.focusPtY = 0;
  // With both coordinates at 0 no point is chosen, and this area decides. It covers the same piece
  // of wall as before, so the face must blur again.
  wishes_.afFocusInfo = {.AFFocusRect = {10, 80, 80, 120}, .AFFocusForegroundRatio = 0.5f};
  photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  EXPECT_LT(detail(*photo, kFace), face / 2);
}

TEST_F(BlurRoad, takesConstantWishes) {
  // A constant like this can lie in memory that can't be written, where a write through
  // bokehParams would crash.
  static constexpr KeloFenxBokehParams kWishes = {.depthType = 5, .intensity = 100};
  frame_.bokehParams = &kWishes;
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  EXPECT_TRUE(isBlurred(*photo));
}

TEST_F(BlurRoad, theFaceIsRetouchedFirst) {
  Photo retouched = photoIn(kPixelNV21), both = photoIn(kPixelNV21);
  ASSERT_EQ(take(retouched, kKFABasicBeauty), kFenxOk);
  ASSERT_EQ(take(both, kKFABasicBeauty | kKFABokehMask), kFenxOk);
  const auto faceOf = [](const VImage& photo) { return plane(photo).part(kFace); };
  // The face equals that of the photo which was only retouched, so the blur starts from the
  // retouched pixels and leaves them alone. The next check makes sure that the retouching changed
  // something.
  EXPECT_TRUE(testing::samePixels(faceOf(*both), faceOf(*retouched)));
  EXPECT_FALSE(testing::samePixels(faceOf(*both), faceOf(*photo_)));
  EXPECT_TRUE(isBlurred(*both));
}

// What the phone's library hears of a photo, in its order.
TEST_F(BlurRoad, tellsTheLibraryAllAboutThePhoto) {
  const uint8_t shape[] = {1, 2, 3}, spots[12] = {};
  wishes_.spotTemplet = {.data = shape, .spotSize = 3};
  // Twelve bytes of spots from the caller. The list below has no search for bright spots, since
  // these are passed on instead.
  wishes_.spotData = {spots, sizeof spots};
  wishes_.bokehScene = 5;
  wishes_.isFront = 1;
  frame_.devRotation = 180;
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  std::string calls;
  // Calls to other libraries are left out, and the six letters of the prefix are cut off, so that
  // VBokehCreate reads Create.
  for (const std::string& call : standins::takeCalls())
    if (call.starts_with("VBokeh")) calls += call.substr(6) + "\n";
  // Up to Preprocess this is the order of init(), with sendScene() and then sendLens(); after it
  // come sendRendering() and the frame once more. Any setting that is added, dropped or moved
  // there changes this text. Scene 5 shows twice, as 0x924: 1 and 0x802: 5.
  EXPECT_EQ(calls, R"(Create
SetInputData 0x11: 480x600 format 18
SetParam 0x901: bokeh.cfg
SetParam 0x211: 180
SetParam 0x701: heap
SetParam 0x101: 2
SetParam 0x311: 12 bytes
SetInputData 0x0: 480x600 format 9
SetParam 0x310: 3 bytes
SetParam 0x201: 239 245
SetParam 0x202: 100
SetParam 0x210: 1 faces from 164 151 315 340
SetParam 0x203: 411
SetParam 0x212: 1
SetParam 0x213: -1
SetParam 0x601: 1
SetParam 0x918: 100
SetParam 0x924: 1
SetParam 0x925: 5
SetParam 0x926: 0.2
SetParam 0x927: 0
SetParam 0x920: 0.9
SetParam 0x921: 1.2
SetParam 0x922: 0.35
SetParam 0x923: 0.25
SetParam 0x803: 0
SetParam 0x908: 0
SetParam 0x503: 
SetParam 0x504: 
SetParam 0x801: 3
SetParam 0x802: 5
SetParam 0x917: 0
SetInputData 0x1: 480x600 format 9
Preprocess
SetParam 0x401: 0
SetParam 0x904: 1
SetParam 0x907: 1
SetParam 0x602: 1
SetParam 0x903: 0 0 480 478
SetInputData 0x20: 480x478 format 9
SetInputData 0x11: 480x600 format 18
Process 480x600 format 18
Destroy
)");
}

TEST_F(BlurRoad, looksForLightsWhereTheCallerSays) {
  Photo photo = photoIn(kPixelNV21), gray(kPixelU16, 120, 150);
  // Reaches the library as the whole number 12, with the fraction cut off.
  frame_.luxIndex = 12.7f;
  ASSERT_EQ(take(photo), kFenxOk);
  std::vector<std::string> calls = standins::takeCalls();
  for (const char* call : {"VBokehSetParam 0x906: 12", "VBokehSetParam 0x302: 250", "VBokehDetectHighSpot",
                           "VBokehSetInputData 0x10: 480x600 format 18"})
    EXPECT_THAT(calls, Contains(call));

  // The second photo brings a 16-bit image of its own to search, and that takes another function
  // of the library.
  gray.fill(0, 0);
  wishes_.detectSpotInRGB = 1;
  wishes_.spotDetectImage = VImage2VImageF(*gray);
  frame_.luxIndex = 0;
  ASSERT_EQ(take(photo), kFenxOk);
  calls = standins::takeCalls();
  EXPECT_THAT(calls, Contains("VBokehDetectHighSpot_16Bit 240x300"));
  // A lux index of 0 isn't sent at all.
  EXPECT_THAT(calls, Not(Contains(HasSubstr("0x906"))));
}

// Every kind of call that a photo needs fails in turn.
TEST_F(BlurRoad, survivesEveryFailureOfThePhone) {
  constexpr uint32_t kAbility = kKFABasicBeauty | kKFABokehMask;
  Photo retouched = photoIn(kPixelNV21), expected = photoIn(kPixelNV21);
  ASSERT_EQ(take(retouched, kKFABasicBeauty), kFenxOk);
  // Empties the record, so that the calls of the retouching alone aren't among those that fail
  // below.
  standins::takeCalls();
  ASSERT_EQ(take(expected, kAbility), kFenxOk);
  std::set<std::string> calls;
  // Settings are all cut down to VBokehSetParam and fail together, while other calls keep their
  // text up to the colon, such as VBokehSetInputData 0x1. The set merges repetitions.
  for (const std::string& call : standins::takeCalls())
    calls.insert(call.substr(0, call.find(call.starts_with("VBokehSetParam") ? ' ' : ':')));

  // One handle goes through all the failures, so whatever one of them leaves behind would show in
  // the photos after it.
  void* handle = createHandle(kAbility);
  std::vector<std::string> vital;
  for (const std::string& call : calls) {
    SCOPED_TRACE(call);
    Photo photo = photoIn(kPixelNV21);
    standins::failCalls(call);
    // A failing phone library is no error for the caller: the photo comes back either blurred or
    // just retouched.
    EXPECT_EQ(take(handle, photo), kFenxOk);
    standins::failCalls("");
    EXPECT_EQ(standins::livingHandles(), 0);
    // Still blurred means that the blur can do without this call. Otherwise the photo must equal
    // the retouched one exactly, with no half-finished blur in it.
    if (isBlurred(*photo)) continue;
    EXPECT_TRUE(samePhoto(*photo, *retouched));
    vital.push_back(call);
  }
  // The names come out of a set, so they are sorted with capitals before small letters. A call
  // that becomes vital belongs at its sorted place here.
  EXPECT_THAT(vital,
              ElementsAre("VBokehCreate", "VBokehPreprocess", "VBokehProcess 480x600 format 18",
                          "VBokehSetInputData 0x1", "VBokehSetInputData 0x11", "keloSpeCreate depth.cfg",
                          "keloSpeGetParam 0x20103", "keloSpeInit 480x600", "keloSpeProcess 480x600 rotation 0"));
  Photo next = photoIn(kPixelNV21);
  EXPECT_EQ(take(handle, next), kFenxOk);
  // After all those failures the same handle gives the same pixels as one that never met any.
  EXPECT_TRUE(samePhoto(*next, *expected));
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
}

// In words that readers of logs look for.
TEST_F(BlurRoad, saysWhatThePhoneRefuses) {
  const struct {
    // The call is named by its beginning only. The line has to match as it stands, and the wording
    // differs from call to call, as in "ret =" and "failed ret =".
    const char *call, *line;
  } cases[] = {{"VBokehDetectHighSpot", "VBokehDetectHighSpot failed, ret = 77"},
               {"VBokehSetParam 0x202", "VBokehSetParam(VBOKEH_KEY_MAX_BLUR_RADIUS) ret = 77"},
               {"VBokehSetInputData 0x0", "VBokehSetInputData(VBOKEH_KEY_INPUT_DATA_SegMask) ret = 77"},
               {"VBokehSetParam 0x904", "VBokehSetParam(VBOKEH_KEY_NOISE_ENABLE) failed ret = 77"},
               {"keloSpeProcess", "keloSpeProcess failed ret = 77"}};
  for (const auto& [call, line] : cases) {
    standins::failCalls(call);
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(take(photo), kFenxOk);
    // The log runs on through all the cases, so each line may turn up only once in the whole test.
    EXPECT_EQ(log_.count(line), 1) << line;
  }
}

TEST_F(BlurRoad, tellsWhatKindOfDepthItHas) {
  const struct {
    int32_t depthType;
    // The type that depthInput() chooses, the pixel format of the depth image, and the focal
    // length. Type 6 differs from type 5 in the image and the focal length, though both are sent
    // as 3.
    const char *type, *image, *lens;
  } cases[] = {{2, "0x801: 1", "format 9", "0x203: 3000"},
               {4, "0x801: 1", "format 9", "0x203: 3000"},
               {5, "0x801: 3", "format 9", "0x203: 411"},
               {6, "0x801: 3", "format 24", "0x203: 336"}};
  for (const auto& [depthType, type, image, lens] : cases) {
    SCOPED_TRACE(depthType);
    wishes_.depthType = depthType;
    Photo photo = photoIn(kPixelNV21);
    ASSERT_EQ(take(photo), kFenxOk);
    EXPECT_TRUE(isBlurred(*photo));
    const std::vector<std::string> calls = standins::takeCalls();
    for (const std::string value : {type, lens}) EXPECT_THAT(calls, Contains("VBokehSetParam " + value));
    // The colon matters: without it the text would also fit the inputs 0x10 and 0x11.
    EXPECT_THAT(calls, Contains(AllOf(HasSubstr("VBokehSetInputData 0x1:"), HasSubstr(image))));
  }
}

TEST_F(BlurRoad, needsOnlyTheLibrariesOfItsOwnDepth) {
  const struct {
    const char* missing;
    int32_t depthType;
    // Whether the photo can still be blurred without that library. Type 5 needs libkelo_spe.so and
    // type 6 does not, while both do without the one for two cameras.
    bool blurs;
  } cases[] = {{"libkelo_bokeh.so", 5, false},        {"libkelo_spe.so", 5, false},
               {"libkelo_dualcam_depth.so", 5, true}, {"libkelo_mono_depth.so", 6, false},
               {"libkelo_spe.so", 6, true},           {"libkelo_dualcam_depth.so", 6, true}};
  for (const auto& [missing, depthType, blurs] : cases) {
    SCOPED_TRACE(missing);
    const testing::MissingLibrary library(missing);
    wishes_.depthType = depthType;
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(take(photo), kFenxOk);
    EXPECT_EQ(isBlurred(*photo), blurs);
    // A photo that can't be blurred has to come back with its pixels unchanged, even though the
    // call succeeds.
    EXPECT_TRUE(blurs || samePhoto(*photo, *photo_));
  }
}

TEST_F(BlurRoad, masksHaveTheSizeOfTheDepthThatIsComparedWithThem) {
  const struct {
    int32_t depthType;
    const char* call;
  } cases[] = {{2, "GetResult person 480x600 of 9, depth 480x600 of 9"},
               {5, "VBokehSetInputData 0x0: 480x600 format 9"},
               {6, "keloMonoDepthProcess 480x600 of 18, body 204x256 of 9"}};  // which looks for itself
  // The empty name hides no library. The second pass expects the same sizes as the first.
  for (const char* missing : {"", "libkelo_dualcam_depth.so"}) {               // phones with one camera
    const testing::MissingLibrary library(missing);
    for (const auto& [depthType, call] : cases) {
      wishes_.depthType = depthType;
      Photo photo = photoIn(kPixelNV21);
      EXPECT_EQ(take(photo), kFenxOk);
      EXPECT_THAT(standins::takeCalls(), Contains(HasSubstr(call))) << missing;
    }
  }
}

TEST_F(BlurRoad, strangersAreNoSubjects) {
  // A count of 0 says that nobody in the picture is meant. The faces must then be missing from all
  // three: the blur, the refinement and the search for hair.
  frame_.faces.faceNum = 0;
  wishes_.depthType = 6;
  Photo photo = photoIn(kPixelNV21);
  ASSERT_EQ(take(photo), kFenxOk);
  const std::vector<std::string> calls = standins::takeCalls();
  for (const char* call : {"VBokehSetParam 0x210: no faces", "keloAIRefineSetParam 5: 0", "hair 480x600 of 9, faces 0"})
    EXPECT_THAT(calls, Contains(HasSubstr(call)));
}

// Its pictures come before the photo, and before the caller says who is meant.
class BlurOfAPair : public BlurRoad {
 protected:
  // The handle is the fixture's own, because the stage and the photo after it have to share one.
  ~BlurOfAPair() override { EXPECT_EQ(keloFenxDestroy(handle_), kFenxOk); }

  void takePair(int32_t depthType) {
    pair_.depthType = depthType;
    // Succeeds even in the tests where the library is missing or fails; the damage only shows in
    // the depth of the next photo.
    EXPECT_EQ(keloFenxRunStage(handle_, kFenxStageSparseDepth, &pair_), kFenxOk);
  }

  void* const handle_ = createHandle(kKFABokehMask);
  // Declared before pair_, whose descriptions point into these two pictures.
  Photo first_ = photoIn(kPixelNV21), second_ = photoIn(kPixelNV21);
  const uint8_t calibration_[8] = {};
  KeloFenxSparseDepthParam pair_ = {.size = sizeof pair_,
                                    .stage = kFenxStageSparseDepth,
                                    .mainImage = VImage2VImageF(*first_),
                                    .auxImage = VImage2VImageF(*second_),
                                    .binocularConfPath = "binocular.cfg",
                                    .uiZoom = 1,
                                    .calibData = {calibration_, sizeof calibration_}};
};

TEST_F(BlurOfAPair, needsItsStage) {
  wishes_.depthType = 0;
  Photo photo = photoIn(kPixelNV21);
  EXPECT_EQ(take(handle_, photo), kFenxOk);
  // Without the stage there is no depth of type 0, and the photo comes back sharp, though without
  // an error.
  EXPECT_TRUE(samePhoto(*photo, *photo_));

  pair_.roiEnable = 1;
  // Both corners belong to the area: 10 to 109 is 100 columns and 20 to 219 is 200 rows, hence the
  // 100x200 below.
  std::ranges::copy(std::array{10, 20, 109, 219}, pair_.roiRect);
  // More than the library is told of: the expected call carries 128.
  pair_.oisMaster.oisValidNum = 1000;
  // Fills the path to its last character and leaves no ending zero, so a reader must stop at the
  // array's end by itself.
  std::ranges::fill(pair_.oisMaster.frameEisCalibPath, 'a');
  // With -1 the face that was found is used, and with 0 none is. The stage hears of one face in
  // both cases, as it runs before the photo brings the caller's choice.
  for (const int32_t wanted : {-1, 0}) {
    frame_.faces.faceNum = wanted;
    takePair(0);
    EXPECT_EQ(take(handle_, photo), kFenxOk);
    const std::vector<std::string> calls = standins::takeCalls();
    for (const char* call : {"keloDualCamCaptureRectifySetParam 5: faces 1", "RectifySetParam 9: 128",
                             wanted ? "VBokehSetParam 0x210: 1 faces" : "VBokehSetParam 0x210: no faces",
                             "VBokehSetParam 0x801: 2", "VBokehSetInputData 0x10: 100x200 format 18"})
      EXPECT_THAT(calls, Contains(HasSubstr(call)));
    EXPECT_EQ(standins::livingHandles(), 0);
  }
}

TEST_F(BlurOfAPair, looksForItsLibraryUntilThatIsOpen) {
  constexpr const char *kLibrary = "libkelo_dualcam_depth.so", *kOneCamera = "0x801: 3", *kPair = "0x801: 2";
  wishes_.depthType = 0;
  // Three rounds on one handle. The missing library leads to the depth of one camera; the next
  // round finds it, so the first failure isn't remembered; in the third it is hidden again, but
  // remains open from the second.
  for (const auto& [missing, depth] : {std::pair(kLibrary, kOneCamera), {"", kPair}, {kLibrary, kPair}}) {
    const testing::MissingLibrary library(missing);
    takePair(0);
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(take(handle_, photo), kFenxOk);
    EXPECT_THAT(standins::takeCalls(), Contains(std::string("VBokehSetParam ") + depth)) << missing;
  }
}

TEST_F(BlurOfAPair, isMadeFromOneCameraWhereItFails) {
  // Only the stage meets the failure. The photo itself is taken with everything working, and gets
  // its depth from one camera.
  standins::failCalls("keloDualCamCaptureRectifyProcess");
  takePair(0);
  standins::failCalls("");
  wishes_.depthType = 0;
  Photo photo = photoIn(kPixelNV21);
  EXPECT_EQ(take(handle_, photo), kFenxOk);
  EXPECT_TRUE(isBlurred(*photo));
  EXPECT_EQ(detail(*photo, kFace), detail(*photo_, kFace));
}

TEST_F(BlurOfAPair, canBeFollowedByAPhotoThatWantsAnother) {
  for (const int32_t depthType : {2, 5, 6}) {
    // The pair is made for type 0 and never asked for. What it leaves in the handle mustn't
    // disturb the photo that follows.
    takePair(0);
    wishes_.depthType = depthType;
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(take(handle_, photo), kFenxOk);
    EXPECT_TRUE(isBlurred(*photo)) << depthType;
  }
}

TEST_F(BlurOfAPair, isNotMadeWithTheDepthOfAnEarlierPhoto) {
  takePair(0);
  // This photo isn't blurred, yet it uses up the pair that was taken before it. The next one asks
  // for type 0 and must not find the old depth.
  frame_.bokehParams = nullptr;
  wishes_.depthType = 0;
  Photo photo = photoIn(kPixelNV21);
  EXPECT_EQ(take(handle_, photo), kFenxOk);
  frame_.bokehParams = &wishes_;
  EXPECT_EQ(take(handle_, photo), kFenxOk);
  // The record covers both photos, so neither of them was rendered by the library.
  EXPECT_THAT(standins::takeCalls(), Not(Contains(HasSubstr("VBokehProcess"))));
}

TEST_F(BlurOfAPair, isTracedStepByStep) {
  setSystemProperty(fenx::kTraceKey, "1");
  for (const int32_t depthType : {1, 6, 2, 5}) {
    // Only the first photo is made from a pair, so the stage runs once.
    if (depthType == 1) takePair(depthType);
    wishes_.depthType = depthType;
    Photo photo = photoIn(kPixelNV21);
    EXPECT_EQ(take(handle_, photo), kFenxOk);
  }
  setSystemProperty(fenx::kTraceKey, nullptr);
  const struct {
    const char* name;
    // Four photos give four of each common step. The last four names each belong to a single depth
    // type and appear once.
    int count;
  } scopes[] = {{"int Bokeh::init(BokehSymbol *)", 4},
                {"int Bokeh::process()", 4},
                {"int Bokeh::deinit()", 4},
                {"virtual int DenseDepth::init(DualCamDepthSymbol *)", 4},
                {"virtual int DenseDepth::process()", 4},
                {"virtual int DualCamDense::deinit()", 2},
                {"int DepthRefineCV::deinit()", 2},
                {"int DepthRefineAI::deinit()", 2},
                {"virtual int BinocularAI::deinit()", 1},
                {"virtual int MonoDepth::deinit()", 1},
                {"virtual int SingleDepth::deinit()", 1},
                {"virtual int SPEDepth::deinit()", 1}};
  // Beginnings and ends are counted apart, so a scope that never closes is noticed.
  for (const auto& [name, count] : scopes)
    for (const char* moment : {"Beg", "End"})
      EXPECT_EQ(log_.count(std::string(name) + " scope trace..." + moment), count) << name;
  // Nothing was made to fail here, so the log may hold no line of error level.
  for (const auto& line : log_.lines()) EXPECT_LT(line.priority, kLogError) << line.text;
}

TEST_F(BlurRoad, theCompanionIsBlurredAlike) {
  const auto half = [&] {
    Photo companion(kPixelNV12, kWidth / 2, kHeight / 2);
    // Both planes start at a neutral 128. The luma then gets a chequerboard of 2x2 pixels at 90
    // and 150, whose detail a blur wipes out.
    for (const int i : {0, 1}) companion.fill(i, 128);
    for (int y = 0; y < kHeight / 2; ++y)
      for (int x = 0; x < kWidth / 2; ++x) plane(*companion).row(y)[x] = (x / 2 + y / 2) % 2 ? 150 : 90;
    return companion;
  };
  frame_.companionType = kFenxCompanionPair;
  const VRECT wall = {5, 5, 40, 100};
  for (const int32_t shape : {0, 2}) {  // with shapes it is rendered at the photo's size
    // The second name hits the companion at its own size, the third the enlarged one. Format 17
    // keeps the third from hitting the photo, which has the same size but format 18.
    for (const char* failing : {"", "VBokehProcess 240x300", "VBokehProcess 480x600 format 17"}) {
      SCOPED_TRACE(failing);
      Photo in = half(), out(kPixelNV12, kWidth / 2, kHeight / 2), photo = photoIn(kPixelNV21);
      // Black at first, so that a companion that was never written is seen.
      out.fill(0, 0);
      frame_.companionIn = VImage2VImageF(*in);
      frame_.companionOut = VImage2VImageF(*out);
      wishes_.spotTemplet.spotShape = shape;
      standins::failCalls(failing);
      ASSERT_EQ(take(photo), kFenxOk);
      standins::failCalls("");
      const std::vector<std::string> calls = standins::takeCalls();
      if (shape == 0) {
        // Half of the photo's 239, 245, rounded down.
        EXPECT_THAT(calls, Contains("VBokehSetParam 0x201: 119 122"));
        EXPECT_THAT(calls, Contains("VBokehSetParam 0x210: 1 faces from 82 75 157 170"));
        EXPECT_THAT(calls, Contains("VBokehSetParam 0x903: 0 4 240 300"));
      }
      EXPECT_TRUE(isBlurred(*photo));
      EXPECT_TRUE(in.intact() && out.intact());
      // A failure only counts on its own route: 240x300 without shapes, 480x600 with them. With
      // shape 2 nothing is rendered at 240x300, so that name changes nothing.
      const bool fails = std::string(failing).find(shape ? "480" : "240") != std::string::npos;
      EXPECT_EQ(detail(*out, wall) < 10, !fails);
      // Lets both the blurred and the copied companion pass, with the darkest cells at 90, but not
      // one that is still black.
      EXPECT_GE(plane(*out).row(50)[20], 85);
      // When its blur fails, the companion comes out as an exact copy of what went in.
      EXPECT_TRUE(!fails || samePhoto(*out, *in));
    }
  }
}

}  // namespace
}  // namespace kelo
