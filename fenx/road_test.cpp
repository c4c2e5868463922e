// Portraits through the main interface with the library's own abilities, judged by their pixels.
#include <gtest/gtest.h>

#include <array>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/testing/frame_channels.h"
#include "standins/calls/calls.h"
#include "standins/properties/set_property.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;

// Two faces side by side go through the whole library, and the tests count which pixels changed.
// The portrait, the script that tells where its faces lie, and the levels are members, so a test
// alters what it needs and calls changedEyes() for a frame.
class Road : public ::testing::Test {
 protected:
  Road() {
    const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty | kKFAMakeup};
    const KeloFenxInitParam init = {};
    handle_ = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle_, &init), kFenxOk);
    // This level is set for the tests below as well, including those that expect no change at all:
    // in a portrait of this size it must not alter the luma.
    params_.skinColor = 50;
  }
  ~Road() override { EXPECT_EQ(keloFenxDestroy(handle_), kFenxOk); }

  // How many luma pixels of each eye a frame changes, from the picture's left to its right. It has ten bits where it
  // comes with a picture in eight.
  std::array<int, 4> changedEyes(const KeloFenxFaces& wanted = {nullptr, -1, nullptr}, const VImage* sdr = nullptr) {
    // before stays untouched for the comparison, and image later takes the result. The library
    // works on shown, whose format depends on whether an SDR picture is given.
    GuardedImage before = pair_.nv21(), image = pair_.nv21();
    GuardedImage shown(sdr ? kPixelP010 : kPixelNV21, image->i32Width, image->i32Height);
    testing::copyPicture(*before, *shown);
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*shown),
                               .uiZoom = 1,
                               .faces = wanted,
                               .beautyParams = &params_,
                               .gtrParams = retouch_};
    // The frame then counts as HDR and the smaller picture goes along as its companion.
    if (sdr) {
      frame.srcImg.colorSpace = kFenxColorSpaceHDR;
      frame.companionType = kFenxCompanionSDR;
      frame.companionIn = VImage2VImageF(*sdr);
    }
    // The frame is processed in place, so shown holds the result afterwards.
    frame.dstImg = frame.srcImg;
    EXPECT_EQ(keloFenxProcess(handle_, &frame), kFenxOk);
    EXPECT_TRUE(shown.intact());
    // The result is brought back to NV21, so that the comparison is made in eight bits whatever
    // the frame's format was.
    testing::copyPicture(*shown, *image);
    std::array<int, 4> changes = {};
    // 4 * x / width gives the quarter of the picture: with a width of 1200, x = 299 falls in
    // quarter 0 and x = 300 in quarter 1. The faces are centred at 300 and 900, on the borders
    // between quarters 0 and 1 and between 2 and 3, so each quarter holds one eye. The comparison
    // adds 1 for each pixel that differs.
    for (int y = 0; y < image->i32Height; ++y)
      for (int x = 0; x < image->i32Width; ++x)
        changes[4 * x / image->i32Width] += plane(*image).row(y)[x] != plane(*before).row(y)[x];
    return changes;
  }

  testing::LogCapture log_;
  Portrait pair_{1200, 600, {{{300, 300}, 240}, {{900, 300}, 240}}};
  // The script is made from pair_, which therefore has to be declared before it. A test that puts
  // another portrait in pair_ has to write the script again.
  zapt::ScriptFile script_{zapt::scriptOf(pair_)};
  KeloFenxBeautyParams params_ = {};
  const KeloFenxGtrParams* retouch_ = nullptr;
  void* handle_ = nullptr;
};

constexpr std::array<int, 4> kNone = {};

TEST_F(Road, levelsGoToTheirFaceAndLastForOneFrame) {
  params_.basicBeautyNum = 2;
  // Without rectangles the entries go to the faces from left to right, so entry 1 is for the right
  // face and quarters 0 and 1 must stay as they were.
  params_.basicBeauty[1] = {.eyeShine = 80, .irisShine = 80};
  const std::array<int, 4> second = changedEyes();
  EXPECT_EQ(second[0] + second[1], 0);
  EXPECT_GT(second[2], 30);
  EXPECT_GT(second[3], 30);

  // Entry 1 keeps its levels but now lies outside the count, and entry 0 is all zero. A change
  // here would mean that levels were read past the count or kept from the frame before.
  params_.basicBeautyNum = 1;
  EXPECT_EQ(changedEyes(), kNone);
  params_.basicBeauty[0] = {.eyeClarity = 100};
  EXPECT_EQ(changedEyes(), kNone) << "clarity alone, without any shine";
  // The designated initializer sets the whole entry, so the clarity from the line before is gone.
  params_.basicBeauty[0] = {.eyeShine = 80};
  const std::array<int, 4> first = changedEyes();
  EXPECT_GT(first[0], 30);
  EXPECT_GT(first[1], 30);
  EXPECT_EQ(first[2] + first[3], 0);
  EXPECT_EQ(log_.count("ozkflrot"), 0);
}

TEST_F(Road, eitherMakeupOrBasicBeautyBrightensEyes) {
  // Both ways of brightening are asked for at once, for the right face. Without the levels of
  // basicBeauty, makeup alone then has to give the same result or none.
  params_.basicBeautyNum = params_.makeupNum = 2;
  params_.basicBeauty[1] = {.eyeShine = 80, .irisShine = 80};
  params_.makeup[1].eyeBrighten = 100;
  const std::array<int, 4> both = changedEyes();
  EXPECT_GT(both[2], 30);
  EXPECT_GT(both[3], 30);
  params_.basicBeautyNum = 0;
  const std::array<int, 4> byMakeup = changedEyes();
  EXPECT_TRUE(byMakeup == both || byMakeup == kNone) << "none without a graphics processor";
}

TEST_F(Road, entriesBelongToTheirRectangle) {
  params_.basicBeautyNum = 1;
  params_.basicBeauty[0] = {.eyeShine = 80};
  // Each rectangle is left, top, right and bottom. The right face comes first, so entry 0 belongs
  // to it although it is the second face in the picture.
  const int32_t rightThenLeft[] = {800, 200, 1000, 400, 200, 200, 400, 400};
  // With one rectangle the left face isn't meant at all; with two it is, but its entry lies
  // outside basicBeautyNum. It stays unchanged either way.
  for (const int rectangles : {1, 2}) {
    const std::array<int, 4> changes = changedEyes({rightThenLeft, rectangles, nullptr});
    EXPECT_EQ(changes[0] + changes[1], 0);
    EXPECT_GT(changes[2], 30);
  }
}

// Others have the colour of all other skin, whoever stands near them.
TEST_F(Road, skinColorsInLabGoToTheirPerson) {
  constexpr KeloFenxSkinColor kPale = {.targetH = 42, .targetS = 27, .targetV = 100, .levelV = 100};
  const int32_t rightThenLeft[] = {800, 200, 1000, 400, 200, 200, 400, 400};
  pair_ = Portrait(1200, 740, {{{300, 300}, 240}, {{900, 300}, 240}});  // smaller frames keep their skin's colour
  // The script still describes the old portrait and has to follow the new one.
  script_.write(zapt::scriptOf(pair_));
  params_.basicBeautyNum = 1;
  params_.skinColorNum = 2;
  const struct {
    const char* what;
    // An entry belongs to the rectangle with the same index, and the entry after the last
    // rectangle is for everybody else. With one rectangle around the right face, entry 0 is for
    // that person and entry 1 for the left one; with two rectangles, entry 1 is for the second of
    // them, which is the left face again.
    int rectangles, entry;  // the one that asks for something
    bool left, right;       // who gets paler
  } cases[] = {{"the second rectangle's person", 2, 1, true, false},
               {"the one person who is meant", 1, 0, false, true},
               {"all others", 1, 1, true, false}};
  for (const auto& [what, rectangles, entry, left, right] : cases) {
    SCOPED_TRACE(what);
    // Both entries are cleared, since the case before may have asked for something in the other
    // one.
    params_.labSkinColor[0] = params_.labSkinColor[1] = {};
    params_.labSkinColor[entry] = kPale;
    // Entry 0 carries the switch and the mode in each case, even where entry 1 holds the colour.
    // This has to come after kPale is assigned: kPale leaves both at zero and would wipe them out
    // when entry is 0.
    params_.labSkinColor[0].enabled = params_.labSkinColor[0].skinColorMode = 1;
    const std::array<int, 4> changes = changedEyes({rightThenLeft, rectangles, nullptr});
    // The halves are compared as a whole, because skin covers far more pixels than eyes. The
    // threshold of 5000 separates a recoloured face from small changes near the border between the
    // two.
    EXPECT_EQ(changes[0] + changes[1] > 5000, left) << changes[0] + changes[1];
    EXPECT_EQ(changes[2] + changes[3] > 5000, right) << changes[2] + changes[3];
  }
}

TEST_F(Road, facesLieWhereTheSmallerSdrPictureOfAFrameShowsThem) {
  // The companion has half the frame's width and height, and the script gives the faces in its
  // coordinates. The right face at (450, 150) thus lies at (900, 300) in the frame, inside the
  // rectangle from (800, 200) to (1000, 400). Without the scaling, the face would miss the
  // rectangle.
  Portrait half(600, 300, {{{150, 150}, 120}, {{450, 150}, 120}});
  script_.write(zapt::scriptOf(half));
  params_.basicBeautyNum = 1;
  params_.basicBeauty[0] = {.eyeShine = 80};
  const int32_t right[] = {800, 200, 1000, 400};
  // The picture from nv21() is a temporary that lives until the end of this statement, long enough
  // for the call that reads it through a pointer.
  const std::array<int, 4> changes = changedEyes({right, 1, nullptr}, half.nv21().get());
  EXPECT_EQ(changes[0] + changes[1], 0);
  EXPECT_GT(changes[2], 30);
  EXPECT_GT(changes[3], 30);
}

TEST_F(Road, foldsAndGlassesAreLookedForBeforeAnythingIsPainted) {
  const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFABasicBeauty | kKFAMakeup | kKFAGtrMask};
  const KeloFenxInitParam init = {};
  // The new handle is created first and takes the old one's place, and the old one is then
  // destroyed. That way the fixture's destructor releases the new handle.
  EXPECT_EQ(keloFenxDestroy(std::exchange(handle_, keloFenxCreate(&create))), kFenxOk);
  ASSERT_EQ(keloFenxInit(handle_, &init), kFenxOk);
  params_.basicBeautyNum = params_.makeupNum = 1;
  params_.basicBeauty[0] = {.eyeShine = 80};
  const KeloFenxGtrParams retouch = {.useEffectCfg = 1, .gtrParamNum = 1};
  // A search is needed once for makeup on the lids and once for retouch, and not at all for lips.
  // Eye shine is on in each case, so something is painted every time and gives the order a
  // reference point.
  const struct {
    const char* what;
    const KeloFenxGtrParams* retouch;
    KeloFenxMakeup makeup;
    int searches;
  } cases[] = {{"makeup on the lids", nullptr, {.eyeshadow = 50}, 1},
               {"makeup on the lips", nullptr, {.lipBeauty = 50}, 0},
               {"retouch", &retouch, {}, 1}};
  for (const auto& [what, wanted, makeup, searches] : cases) {
    SCOPED_TRACE(what);
    params_.makeup[0] = makeup;
    retouch_ = wanted;
    log_.clear();
    // Tracing is on just for this frame. Together with the cleared log, the count below then
    // covers one frame and not those of earlier cases.
    setSystemProperty(fenx::kTraceKey, "1");
    (void)changedEyes();
    setSystemProperty(fenx::kTraceKey, nullptr);
    EXPECT_EQ(log_.count("FenxFOT::process(const VImageF &, FenxFaceInfo &) scope trace...Beg"), searches);
    std::string steps;
    // All lines are joined into one text, so that the order of two steps can be read from their
    // positions in it.
    for (const auto& line : log_.lines()) steps += line.text;
    // find() gives npos for a step that didn't run, which is the largest value, so the minimum is
    // the earliest step that did. Were both missing, painted would be npos, which the next line
    // rules out.
    const size_t painted = std::min(steps.find("GTRAlgo::process"), steps.find("BasicBeauty::process"));
    ASSERT_NE(painted, std::string::npos);
    EXPECT_TRUE(searches == 0 || steps.find("FenxFOT::process") < painted);
  }
}

TEST_F(Road, levelsForWhichTheHandleIsNotMadeSayWhyTheyChangeNothing) {
  const KeloFenxCreateParam create = {.logLevel = 2, .ability = kKFABasicBeauty | kKFAMakeup};
  // The handle is destroyed at once; it is created only because that sets the level to 2, at which
  // the explanations are logged.
  EXPECT_EQ(keloFenxDestroy(keloFenxCreate(&create)), kFenxOk);  // the level is everybody's
  params_.basicBeautyNum = params_.shapeNum = 1;
  params_.basicBeauty[0] = {.eyeShine = 80};
  // The control: a level the handle was made for changes pixels and gives no explanation. The
  // shape level added below is then the only reason for the one line that is expected.
  EXPECT_NE(changedEyes(), kNone);
  EXPECT_EQ(log_.count("changes nothing"), 0);
  params_.shape[0].eyeBig = 50;
  (void)changedEyes();
  EXPECT_EQ(log_.count("shape changes nothing: the handle was created without kKFAShape"), 1);
  EXPECT_EQ(log_.count("changes nothing"), 1);
}

TEST_F(Road, levelsThatAreForNobodySaySoWhereSomebodyIs) {
  // Levels are set while their counts stay 0, except for makeup, whose count is 1 and which lacks
  // a face instead. Each of them should name its own reason.
  KeloFenxBeautyParams beauty = {.skinWhiten = 50, .skinColor = 60, .noseHigh = 50, .makeupNum = 1};
  beauty.basicBeauty[0] = {.eyeShine = 80};
  beauty.makeup[0] = {.blush = 50};
  beauty.labSkinColor[0].enabled = 1;
  const KeloFenxCreateParam create = {.logLevel = 2, .ability = kKFABasicBeauty | kKFAMakeup};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  ASSERT_EQ(keloFenxInit(handle, &init), kFenxOk);
  const auto process = [&](const KeloFenxFaces& wanted) {
    GuardedImage image = pair_.nv21();
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*image), .uiZoom = 1, .faces = wanted, .beautyParams = &beauty};
    frame.dstImg = frame.srcImg;
    EXPECT_EQ(keloFenxProcess(handle, &frame), kFenxOk);
  };
  // Empty faces mean a faceNum of 0, so makeup is for nobody. The total of six rules out messages
  // beyond those listed above it.
  process({});
  EXPECT_EQ(log_.count("basicBeauty changes nothing: basicBeautyNum is 0"), 1);
  EXPECT_EQ(log_.count("labSkinColor changes nothing: skinColorNum is 0"), 1);
  EXPECT_EQ(log_.count("skinWhiten changes nothing: basicBeautyNum is 0"), 1);
  EXPECT_EQ(log_.count("skinColor changes nothing: basicBeautyNum is 0"), 1);
  EXPECT_EQ(log_.count("shape changes nothing: shapeNum is 0"), 1);
  EXPECT_EQ(log_.count("makeup changes nothing: faces.faceNum is 0"), 1);
  EXPECT_EQ(log_.count("changes nothing"), 6);
  // With its own count now set, labSkinColor has to name the next obstacle, basicBeautyNum. The
  // rectangle of 20 by 20 pixels in the corner contains no face, which gives makeup a new reason
  // too. Six more messages make 12.
  beauty.skinColorNum = 1;
  const int32_t corner[] = {0, 0, 20, 20};
  process({corner, 1, nullptr});
  EXPECT_EQ(log_.count("labSkinColor changes nothing: basicBeautyNum is 0"), 1);
  EXPECT_EQ(log_.count("makeup changes nothing: no face that was found lies in a rectangle"), 1);
  EXPECT_EQ(log_.count("changes nothing"), 12);
  // An empty script means that no face is found. That is ordinary in a picture without people, so
  // level 2 stays silent and the total remains 12. At level 3 one line says that no face was
  // found, which makes 13.
  const zapt::ScriptFile nobody("");
  process({corner, 1, nullptr});
  EXPECT_EQ(log_.count("changes nothing"), 12);
  setLogLevel(3);
  process({corner, 1, nullptr});
  EXPECT_EQ(log_.count("makeup changes nothing: no face was found"), 1);
  EXPECT_EQ(log_.count("changes nothing"), 13);
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
}

TEST_F(Road, aRetouchThatFailsHalfwayIsTakenBack) {
  KeloFenxGtrParams retouch = {.useEffectCfg = 1, .gtrParamNum = 1};
  retouch.simpleParam[0].skinSoften = 100;
  const KeloFenxCreateParam create = {.logLevel = 1, .ability = kKFAGtrMask};
  const KeloFenxInitParam init = {};
  void* handle = keloFenxCreate(&create);
  ASSERT_EQ(keloFenxInit(handle, &init), kFenxOk);
  GuardedImage before = pair_.nv21();
  // The four combinations share one handle, so a failed frame is also followed by one that has to
  // succeed.
  for (const bool isInPlace : {true, false})
    for (const bool fails : {false, true}) {
      SCOPED_TRACE(isInPlace ? "in place" : "into another image");
      GuardedImage source = pair_.nv21(), target(kPixelNV21, source->i32Width, source->i32Height);
      // A second image goes along as a pair, so there are two results that have to be taken back,
      // not just one.
      GuardedImage second = pair_.nv21(), secondTarget(kPixelNV21, source->i32Width, source->i32Height);
      const VImage &result = isInPlace ? *source : *target, &secondResult = isInPlace ? *second : *secondTarget;
      KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*source),
                                 .dstImg = VImage2VImageF(result),
                                 .companionType = kFenxCompanionPair,
                                 .companionIn = VImage2VImageF(*second),
                                 .companionOut = VImage2VImageF(secondResult),
                                 .uiZoom = 1,
                                 .gtrParams = &retouch};
      frame.faces.faceNum = -1;
      // The failure is set for this one frame and cleared right after the call. The call still
      // returns kFenxOk, so the pixels are the only sign of it.
      if (fails) standins::failCalls("keloPower face 1");
      EXPECT_EQ(keloFenxProcess(handle, &frame), kFenxOk);
      standins::failCalls("");
      // After a failure all three images have to equal the untouched portrait, including a
      // separate target, which then holds the plain source picture. After a success all three have
      // to differ, even the second source when its result goes into another image.
      for (const VImage& image : {result, secondResult, *second})
        EXPECT_EQ(testing::samePicture(image, *before), fails);
    }
  EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
}

TEST_F(Road, operationsAreTracedByTheirNames) {
  // The handle already exists when tracing starts, so the count of 1 for BeautyAlgo::init comes
  // from the frame itself and not from keloFenxInit.
  setSystemProperty(fenx::kTraceKey, "1");
  EXPECT_EQ(changedEyes(), kNone);
  setSystemProperty(fenx::kTraceKey, nullptr);
  for (const char* name :
       {"int FenxApp::process(const KeloFenxProcParam &)", "void FenxApp::recordParam(const KeloFenxProcParam &)",
        "int FenxAlgo::processMod(const VImageF &, float, int)",
        "virtual int BeautyAlgo::init(const KeloFenxProcParam *)"})
    EXPECT_EQ(log_.count(std::string(name) + " scope trace...Beg"), 1) << name;
}

// One face in a square portrait is processed in several pixel formats. Each run has its own
// handle, so that no state is carried from one format to the next, and results are compared in
// NV21.
class RoadFormats : public ::testing::Test {
 protected:
  RoadFormats() {
    beauty_.basicBeauty[0] = {.eyeShine = 80, .eyeClarity = 50, .irisShine = 80};
    retouch_.simpleParam[0].skinSoften = 100;
  }

  // The portrait after it was processed in another format.
  GuardedImage processedAs(uint32_t format, uint32_t ability) {
    GuardedImage image(format, 600, 600), result = portrait_.nv21();
    // The portrait is converted into the format under test here and back again after processing,
    // which makes results from different formats comparable.
    testing::copyPicture(*result, *image);
    const KeloFenxCreateParam create = {.logLevel = logLevel_, .ability = ability};
    const KeloFenxInitParam init = {};
    void* handle = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle, &init), kFenxOk);
    KeloFenxProcParam frame = {
        .srcImg = VImage2VImageF(*image), .uiZoom = 1, .beautyParams = &beauty_, .gtrParams = &retouch_};
    // Source and target are the same image, so the guard around it is checked after the handle is
    // gone.
    frame.dstImg = frame.srcImg;
    frame.faces.faceNum = -1;
    EXPECT_EQ(keloFenxProcess(handle, &frame), kFenxOk);
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
    EXPECT_TRUE(image.intact());
    testing::copyPicture(*image, *result);
    return result;
  }

  // Counts the luma pixels that differ from the untouched portrait. It serves formats whose result
  // can't be compared pixel by pixel with the one in NV21.
  int changesAs(uint32_t format, uint32_t ability) {
    GuardedImage image = processedAs(format, ability), before = portrait_.nv21();
    int count = 0;
    for (int y = 0; y < 600; ++y)
      for (int x = 0; x < 600; ++x) count += plane(*image).row(y)[x] != plane(*before).row(y)[x];
    return count;
  }

  const testing::LogCapture log_;
  int32_t logLevel_ = 1;
  Portrait portrait_{600, 600, {{{300, 300}, 240}}};
  const zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  KeloFenxBeautyParams beauty_ = {.lut = SKIN_TABLES, .skinWhiten = 80, .skinColor = 50, .basicBeautyNum = 1};
  KeloFenxGtrParams retouch_ = {.useEffectCfg = 1, .gtrParamNum = 1};
};

TEST_F(RoadFormats, framesAreRetouchedAlikeInEachFormat) {
  GuardedImage expected = processedAs(kPixelNV21, kKFABasicBeauty | kKFAGtrMask);
  for (const uint32_t format : {kPixelNV12, kPixelI420, kPixelYV12}) {
    SCOPED_TRACE(pixelFormat(format).name);
    GuardedImage image = processedAs(format, kKFABasicBeauty | kKFAGtrMask);
    // Both planes can be compared although I420 and YV12 keep their chroma in separate planes,
    // because processedAs returns NV21 for each of them.
    EXPECT_TRUE(testing::samePixels(plane(*image, 0), plane(*expected, 0)));
    EXPECT_TRUE(testing::samePixels(plane(*image, 1), plane(*expected, 1)));
  }
  // The retouch library rounds 10 bits in its own way.
  GuardedImage beauty = processedAs(kPixelNV21, kKFABasicBeauty), fine = processedAs(kPixelP010, kKFABasicBeauty);
  EXPECT_TRUE(testing::samePixels(plane(*fine, 0), plane(*beauty, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*fine, 1), plane(*beauty, 1)));
  // Retouch in ten bits and in gray has only to show an effect: more than 1000 of the 360000
  // pixels must change.
  EXPECT_GT(changesAs(kPixelP010, kKFAGtrMask), 1000);
  EXPECT_GT(changesAs(kPixelGray, kKFAGtrMask), 1000);
}

TEST_F(RoadFormats, levelZeroLogsNothing) {
  // Level 1 comes first and shows that these same calls do log something; otherwise the silence at
  // level 0 would prove nothing.
  for (const int32_t level : {1, 0}) {
    logLevel_ = level;
    // The capture keeps the lines of the level before, so the test looks at whether their number
    // grows.
    const size_t before = log_.lines().size();
    processedAs(kPixelNV21, kKFABasicBeauty | kKFAGtrMask);
    processedAs(kPixelGray, kKFABasicBeauty | kKFAGtrMask);  // which beauty refuses
    EXPECT_EQ(log_.lines().size() > before, level == 1);
  }
}

}  // namespace
}  // namespace kelo
