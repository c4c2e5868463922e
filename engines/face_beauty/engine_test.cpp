/*
 * Tests what process() does with a frame: the formats and sizes it takes, the bytes it leaves
 * alone, how it goes on after a failure, and whether the real features treat a face at the edge
 * like a whole one. Tiny features defined here paint, stay unwanted or fail, which shows the
 * engine's own part without any real retouching. For the real ones, `Cut` prepares an engine for a
 * part of a portrait and sums up how far a retouch moves its pixels. Guarded images reveal writes
 * outside a picture, and other tests repeat whole runs while memory fails.
 */
#include <cjson/cJSON.h>
#include <gmock/gmock.h>

#include "engines/face_beauty/engine.h"
#include "kelo/ai_skin.h"
#include "standins/mempool/counting_pool.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using ::testing::IsEmpty;
using testing::LogCapture;
using testing::Portrait;
using testing::samePixels;

// Far from the 90 of greyPicture(), so that painted and untouched pixels can't be mixed up.
constexpr uint8_t kPaint = 200;

bool always(const BeautyRequest&) { return true; }
bool never(const BeautyRequest&) { return false; }

// Makes the image's left half an even grey.
Status paintLeftHalf(const BeautyFrame& frame) {
  // Widths count bytes, and an NV21 chroma row has as many as a luma row, so half the width covers
  // the same columns in both. In a picture 34 wide these are columns 0 to 16. Chroma gets 128,
  // which is no colour.
  for (int i = 0; i < 2; ++i) {
    const Plane pixels = plane(frame.image, i);
    for (int y = 0; y < pixels.height; ++y) std::fill_n(pixels.row(y), pixels.width / 2, i == 0 ? kPaint : 128);
  }
  return {};
}

// Reads nothing but the image, so it runs on an engine that was never prepared.
constexpr BeautyFeature kPainter = {"paint", "Painter", "_OutPaint", 0, always, paintLeftHalf};
// It would paint if it were run, so a changed pixel gives away that its wish was ignored.
constexpr BeautyFeature kUnwanted = {"unwanted", "Unwanted", "_OutUnwanted", 0, never, paintLeftHalf};
// This and kBroken fail with different causes, which shows whose failure process() returns.
constexpr BeautyFeature kOutOfSpace = {
    "full", "OutOfSpace", "_OutFull", 0, always, [](const BeautyFrame&) -> Status { return Cause::kNoMemory; }};
constexpr BeautyFeature kBroken = {"broken", "Broken", "_OutBroken",
                                   0,        always,   [](const BeautyFrame&) -> Status { return Cause::kInvalid; }};

// The features are passed as a view of the initializer list, which lives until the call is over.
// Results are compared as the numbers that callers of the library get.
int64_t process(const FaceBeautyEngine& engine, GuardedImage& input, GuardedImage& output,
                std::initializer_list<const BeautyFeature*> features) {
  return resultOf(engine.process(*input, *output, {features.begin(), features.size()}));
}

// Grey, so that every format holds the same picture.
GuardedImage greyPicture(uint32_t format, int width, int height) {
  GuardedImage image(format, width, height);
  // BGR and RGB have a single plane and get 90 in every byte, which is the same grey as luma 90
  // with chroma 128.
  for (int i = 0; i < pixelFormat(format).planes; ++i) image.fill(i, i == 0 ? 90 : 128);
  return image;
}

TEST(FaceBeautyProcess, everyFormatGoesInAndAllButBgraComeOut) {
  FaceBeautyEngine engine;
  constexpr uint32_t kFormats[] = {kPixelNV21, kPixelBGR, kPixelRGB, kPixelNV12, kPixelYUV444, kPixelYV12, kPixelBGRA};
  for (const uint32_t from : kFormats)
    for (const uint32_t to : kFormats) {
      SCOPED_TRACE(::testing::Message() << "from " << from << " to " << to);
      GuardedImage input = greyPicture(from, 34, 18), output(to, 34, 18);
      const int64_t result = process(engine, input, output, {&kPainter});
      EXPECT_TRUE(input.intact() && output.intact());
      // BGRA is refused as a target only; as a source it has to work like the others.
      if (to == kPixelBGRA) {
        EXPECT_EQ(result, kFormatMismatch);
        continue;
      }
      ASSERT_EQ(result, kOk);
      const Plane pixels = plane(*output);
      // 1 for a luma plane and 102 / 34 = 3 for BGR, so x / pixelBytes is the column. Byte 50 of a
      // BGR row belongs to column 16 and is painted, byte 51 to column 17 and stays 90.
      const int pixelBytes = pixels.width / 34;
      for (int y = 0; y < 18; ++y)
        for (int x = 0; x < pixels.width; ++x)
          ASSERT_NEAR(pixels.row(y)[x], x / pixelBytes < 17 ? kPaint : 90, 1) << x << ", " << y;
      // Row 8 is the last chroma row where chroma has half the height, 18 / 2 = 9 rows.
      EXPECT_TRUE(pixelFormat(to).planes == 1 || plane(*output, 1).row(8)[3] == 128);
    }
}

TEST(FaceBeautyProcess, aFrameThatNobodyChangesKeepsItsBytes) {
  FaceBeautyEngine engine;
  std::mt19937 random(1);
  for (const uint32_t format : {kPixelNV21, kPixelBGR, kPixelYV12}) {
    SCOPED_TRACE(format);
    GuardedImage input(format, 36, 20, 5), output(format, 36, 20, 9);
    // Random colours wouldn't survive the way to NV21 and back, so equal bytes prove that a BGR
    // frame was copied and not converted.
    input.fillRandom(random);
    EXPECT_EQ(process(engine, input, output, {&kUnwanted}), kOk);
    for (int i = 0; i < pixelFormat(format).planes; ++i) EXPECT_TRUE(samePixels(plane(*input, i), plane(*output, i)));
  }
}

TEST(FaceBeautyProcess, anOddLastRowAndColumnStay) {
  FaceBeautyEngine engine;
  for (const uint32_t format : {kPixelNV21, kPixelBGR}) {
    SCOPED_TRACE(format);
    GuardedImage input = greyPicture(format, 35, 19), output(format, 35, 19, 0);
    EXPECT_EQ(output->pi32Pitch[1], format == kPixelNV21 ? 34 : 0) << "the last column has no chroma";
    EXPECT_EQ(process(engine, input, output, {&kPainter}), kOk);
    EXPECT_TRUE(output.intact());
    const Plane pixels = plane(*output);
    // The even part is 34 x 18, so row 17 is the last one to be painted. Row 18 and the last
    // column can only have their 90 from the copy that process() makes beforehand.
    EXPECT_NEAR(pixels.row(17)[0], kPaint, 1);
    EXPECT_EQ(pixels.row(18)[0], 90);
    EXPECT_EQ(pixels.row(5)[pixels.width - 1], 90);
  }
}

TEST(FaceBeautyProcess, refusesImagesThatDontFit) {
  FaceBeautyEngine engine;
  // The results show the order of the checks. Format 99 counts as having no pixels and not as
  // unsupported, because the first plane is looked at before the format. The single column passes
  // checkImages() and is refused only when its even part turns out empty.
  const struct {
    const char* name;
    uint32_t from, to;
    int width, height, droppedPlane;  // of the output; -1 keeps all
    int64_t result;
  } cases[] = {{"another size", kPixelNV21, kPixelNV21, 32, 20, -1, kInvalidValue},
               {"an odd size between formats", kPixelBGR, kPixelRGB, 33, 18, -1, kInvalidValue},
               {"a single column", kPixelNV21, kPixelNV21, 1, 18, -1, kInvalidValue},
               {"no pixels", kPixelNV21, kPixelNV21, 34, 18, 0, kDisabled},
               {"no chroma", kPixelNV21, kPixelNV21, 34, 18, 1, kDisabled},
               {"no last plane", kPixelYV12, kPixelYV12, 34, 18, 2, kDisabled},
               {"a format without colours", kPixelGray, kPixelNV21, 34, 18, -1, kFormatMismatch},
               {"an unknown format", 99, 99, 34, 18, -1, kDisabled}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // An odd width is given to both images, so that it is the oddness that is refused and not a
    // difference in size. For "another size" the input stays 34 wide against 32.
    GuardedImage input(c.from, c.width % 2 ? c.width : 34, 18), output(c.to, c.width, c.height);
    if (c.droppedPlane >= 0) output->ppu8Plane[c.droppedPlane] = nullptr;
    EXPECT_EQ(process(engine, input, output, {&kPainter}), c.result);
    EXPECT_TRUE(output.intact());
  }
  GuardedImage image(kPixelNV21, 34, 18);
  EXPECT_EQ(OZKFB_Process(nullptr, image.get(), image.get()), kNullArgument);
  EXPECT_EQ(OZKFB_Process(&engine, nullptr, image.get()), kNullArgument);
  EXPECT_EQ(OZKFB_Process(&engine, image.get(), nullptr), kNullArgument);
}

TEST(FaceBeautyProcess, aFailingFeatureStopsNoOther) {
  FaceBeautyEngine engine;
  const LogCapture log;
  GuardedImage image = greyPicture(kPixelNV21, 34, 18);
  // kBroken comes first, so its cause is returned; the lack of memory after it is only logged, and
  // the painter still paints.
  EXPECT_EQ(process(engine, image, image, {&kBroken, &kOutOfSpace, &kPainter}), kInvalidValue);
  EXPECT_EQ(plane(*image).row(0)[0], kPaint);
  EXPECT_EQ(log.count("Broken Failed! res= 2"), 1);
  EXPECT_EQ(log.count("OutOfSpace Failed! res= -2"), 1);
}

TEST(FaceBeautyProcess, saysThatItDoesntKnowTheOrderOfAFacesPoints) {
  FaceBeautyEngine engine;
  GuardedImage image = greyPicture(kPixelNV21, 34, 18);
  // Two numbers for each point, enough for the longest outline. Their places don't matter here,
  // only how many of them are said to belong to a face.
  std::vector<int32_t> points(2 * kFacePoints, 9);
  for (const auto& [count, result] : {std::pair{68, kInvalidValue}, {kShortOutline, kOk}, {98, kInvalidValue}}) {
    const LogCapture log;
    const VFACES faces = {};
    const VOUTLINES outlines = {points.data(), count, 1};
    ASSERT_EQ(OZKFB_PreProcess(&engine, image.get(), &faces, &outlines, nullptr, nullptr), kOk);
    // Nobody is going to read the points here, so even an unknown order is no failure.
    EXPECT_EQ(process(engine, image, image, {&kUnwanted}), kOk);
    image.fill(0, 90);
    EXPECT_EQ(process(engine, image, image, {&kPainter, &kPainter}), result) << count;
    EXPECT_EQ(plane(*image).row(0)[0], kPaint);
    // Compared with a bool: one line or none. Two painters still bring only one, since the
    // outlines are checked once for a frame and not for each feature.
    EXPECT_EQ(log.count("iOutlineNumOneFace != 103 && iOutlineNumOneFace != 95!"), result != kOk) << count;
    EXPECT_EQ(log.count("Failed!"), 0) << "no feature is to blame";
    engine.settings.faces.fill({.bEnableSkinSoften = 1, .iSkinSoftLevel = 50});
    EXPECT_EQ(resultOf(engine.process(*image, *image)), result) << "soften alone";
  }
}

TEST(FaceBeautyProcess, anNv21FrameNeedsNoSecondBuffer) {
  // Static, so that the lambda below can use it without a capture and still turn into a plain
  // function pointer. Its address is all that matters.
  static int pool;
  FaceBeautyEngine engine(&pool);
  constexpr BeautyFeature kWitness = {"witness", "Witness", "_OutWitness", 0, always, [](const BeautyFrame& frame) {
                                        EXPECT_EQ(frame.pool, &pool);
                                        // Looked at while the feature runs: a buffer taken for a
                                        // copy of the frame would still be alive at this moment.
                                        EXPECT_THAT(liveBlocks(&pool), IsEmpty());
                                        return Status();
                                      }};
  GuardedImage input(kPixelNV21, 34, 18), output(kPixelNV21, 34, 18);
  EXPECT_EQ(process(engine, input, output, {&kWitness}), kOk);
}

TEST(FaceBeautyProcess, aSwitchCountsForTheFacesInThePicture) {
  FaceBeautyEngine engine;
  Portrait pair(320, 160, {{{80, 80}, 60}, {{240, 80}, 60}});
  GuardedImage image = pair.nv21();
  const VFACES faces = pair.faces();
  const VOUTLINES outlines = pair.outlines();
  ASSERT_EQ(OZKFB_PreProcess(&engine, image.get(), &faces, &outlines, nullptr, nullptr), kOk);
  // Face -1 means all of them. The first face's switch counts with 1 and with 2, the second's only
  // with 1. Faces 2 and 8 aren't in the picture, so their switches don't count.
  const struct {
    int face, value;
    bool enabled;
  } cases[] = {{-1, 1, true}, {0, 1, true}, {0, 2, true}, {1, 1, true}, {1, 2, false}, {2, 1, false}, {8, 1, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(::testing::Message() << "face " << c.face << " value " << c.value);
    const FaceBeautyParam off = {}, on = {.bEnableEyeShine = c.value, .iEyeShineLevel = 70};
    // Clears what the case before has set, so that only the face of this case can have a level.
    EXPECT_EQ(OZKFB_SetParam(&engine, &off), kOk);
    EXPECT_EQ(OZKFB_SetParam_EXT(&engine, &on, c.face), kOk);
    BeautyFindings findings;
    const BeautyRequest request = engine.frame(findings).request;
    EXPECT_EQ(request.enabled(&FaceBeautyParam::bEnableEyeShine), c.enabled);
    EXPECT_FALSE(request.enabled(&FaceBeautyParam::bEnableIrisShine));
    // Levels are kept for faces that aren't in the picture as well; only the switches depend on
    // how many faces there are.
    for (int i = 0; i < FB_MAX_FACES; ++i)
      EXPECT_EQ(request.levels(i).iEyeShineLevel, c.face < 0 || c.face == i ? 70 : 0);
  }
}

// A part of a portrait, as a photo of its own.
struct Cut {
  Cut(Portrait& portrait, const VRECT& part, int faceCount = FB_MAX_FACES)
      : part(part), before(photoOf(portrait)), after(photoOf(portrait)) {
    VOUTLINES outlines = portrait.outlines();
    // Lets a test leave out the later faces of a portrait although they can still be seen in the
    // photo.
    outlines.iFacesNum = std::min(outlines.iFacesNum, faceCount);
    const int count = outlines.iFacesNum * outlines.iOutlineNumOneFace;
    // A copy, since moving the points in place would spoil the portrait for the next cut. It has
    // to last only until OZKFB_PreProcess() returns.
    std::vector<int32_t> points(outlines.pptOutlines, outlines.pptOutlines + 2 * count);
    // Points beyond the cut stay and end up outside the photo: with part.left at 400, a point at
    // 380 moves to -20. This is what makes the engine add margins.
    for (size_t i = 0; i < points.size(); i += 2) points[i] -= part.left, points[i + 1] -= part.top;
    outlines.pptOutlines = points.data();
    const VFACES faces = portrait.faces();
    const VImage person =
        imagePart(VBlk2Img(portrait.person.get()), part.left, part.top, widthOf(part), heightOf(part));
    const FBPreProcessOption option = {.bUsingSkinSegment = 1};
    EXPECT_EQ(OZKFB_PreProcess(&engine, after.get(), &faces, &outlines, &option, &person), kOk);
  }

  void retouch(const FaceBeautyParam& levels) {
    // Starts from the untouched photo each time, so that one engine can try many levels without
    // their changes adding up.
    copyPlanes(*before, *after);
    engine.settings.faces.fill(levels);
    EXPECT_EQ(OZKFB_Process(&engine, after.get(), after.get()), kOk);
    EXPECT_TRUE(after.intact());
  }
  // How much luma and chroma have changed altogether inside a rectangle of the portrait.
  int64_t change(const VRECT& where) {
    // The rectangle has to lie inside the cut. Chroma has half the rows but as many bytes in each,
    // so only y is halved: rows 200 to 559 of luma go with rows 100 to 279 of chroma.
    int64_t sum = 0;
    for (int i = 0; i < 2; ++i)
      for (int y = (where.top - part.top) >> i; y < (where.bottom - part.top) >> i; ++y)
        for (int x = where.left - part.left; x < where.right - part.left; ++x)
          sum += std::abs(plane(*after, i).row(y)[x] - plane(*before, i).row(y)[x]);
    return sum;
  }

  // Has to stay declared ahead of the two photos: members are made in this order, and photoOf()
  // reads it while they are being made.
  const VRECT part;
  FaceBeautyEngine engine;
  GuardedImage before, after;

 private:
  // Copied into an image of its own size, so that a write beyond the cut hits a guard and not the
  // rest of the portrait.
  GuardedImage photoOf(Portrait& portrait) const {
    GuardedImage photo(kPixelNV21, widthOf(part), heightOf(part));
    copyPlanes(imagePart(*portrait.nv21(), part), *photo);
    return photo;
  }
};

// Each entry switches on a single feature, so that a failing test can name it.
constexpr std::pair<const char*, FaceBeautyParam> kEveryFeature[] = {
    {"despot", {.bEnableDespot = 1, .iDespotLevel = 100}},
    {"soften", {.bEnableSkinSoften = 1, .iSkinSoftLevel = 100}},
    {"pouches", {.bEnableDepouch = 1, .iDepouchLevel = 100}},
    {"eyes", {.bEnableEyeShine = 1, .iEyeShineLevel = 100, .iEyeShineClarity = 100}},
    {"lips", {.bEnableLipBeauty = 1, .iLipColorLevel = 100}},
    {"stereo", {.bEnableFacialStereo = 1, .iFacialStereoLevel = 100, .iFacialStereoShadowLevel = 100}},
    {"blush", {.bEnableBlush = 1, .iBlushLevel = 100}}};

TEST(FaceBeautyProcess, whatIsSeenOfACutOffFaceIsRetouchedLikeAWholeOne) {
  Portrait portrait(1200, 1400);
  const int32_t* points = portrait.outlines().pptOutlines;
  // Rounded down to an even number, 401 to 400, because a cut at an odd place would tear the
  // chroma pairs of NV21 apart.
  const auto x = [&](int point) { return points[2 * point] & ~1; };
  const auto y = [&](int point) { return points[2 * point + 1] & ~1; };
  Cut whole(portrait, {0, 0, 1200, 1400});
  const std::pair<const char*, VRECT> parts[] = {
      {"through a cheek", {(x(kCheekEdges[0]) + x(kNoseWings[0])) / 4 * 2, 0, 1200, 1400}},
      {"through an eye", {x(kLeftPupil), 0, 1200, 1400}},
      {"through the mouth", {0, 0, 1200, y(kGapBottom)}},
      {"through the brows", {0, y(kBrowTops[0]), 1200, 1400}}};
  for (const auto& [where, part] : parts) {
    Cut cut(portrait, part);
    for (const auto& [feature, levels] : kEveryFeature) {
      whole.retouch(levels);
      cut.retouch(levels);
      const auto expected = static_cast<double>(whole.change(part));
      // Makes sure that the feature did something here; a ratio to almost nothing would say
      // little.
      EXPECT_GT(expected, 1000);
      EXPECT_NEAR(static_cast<double>(cut.change(part)) / expected, 1, 0.3) << feature << ' ' << where;
    }
  }
}

// What the first photo needs for good, the next one gets when that had no memory for it.
TEST(FaceBeautyProcess, aPhotoDoesntSufferFromAnEarlierOne) {
  Portrait portrait(600, 700);
  Cut photo(portrait, {0, 0, 600, 700});
  // Only cJSON runs out of memory, so the features start and fail just at what they read through
  // it.
  cJSON_Hooks noMemory = {[](size_t) -> void* { return nullptr; }, std::free};
  for (const auto& [feature, levels] : kEveryFeature) {
    photo.engine.settings.faces.fill(levels);
    cJSON_InitHooks(&noMemory);
    // The result is left open, since only the next photo counts. Passing null to cJSON_InitHooks()
    // afterwards brings back malloc and free.
    OZKFB_Process(&photo.engine, photo.after.get(), photo.after.get());
    cJSON_InitHooks(nullptr);
    photo.retouch(levels);
    EXPECT_GT(photo.change(photo.part), 1000) << feature;
  }
}

TEST(FaceBeautyProcess, skinFromElsewhereFindsItsPlaceOnACutOffFace) {
  Portrait portrait(1200, 1400);
  const int32_t* points = portrait.outlines().pptOutlines;
  Cut cut(portrait, {points[2 * 39] & ~1, 0, 1200, 1400});
  const VRECT rect = {0, 300, 700, 1200};
  FBGtrParam& given = cut.engine.settings.retouchedFaces;
  given = {.bEnable = 1, .nFace = 1, .rtFaces = {rect}};
  // The skin handed in is the photo's own, taken from `before`, which retouch() never writes to.
  // Put back in the right place it changes next to nothing; if the margins' offset were forgotten,
  // it would land beside its place and differ by more than 12.
  given.imgGtr[0] = imagePart(*cut.before, rect);  // nothing was retouched
  cut.retouch({.bEnableSkinSoften = 1, .iSkinSoftLevel = 30, .iAISkinFullFusionTag = 100});
  for (int y = rect.top; y < rect.bottom; ++y)
    for (int x = rect.left; x < rect.right; ++x)
      ASSERT_NEAR(plane(*cut.after).row(y)[x], plane(*cut.before).row(y)[x], 12) << x << ", " << y;
}

TEST(FaceBeautyProcess, aFaceIsRetouchedHoweverLittleOfItIsSeen) {
  Portrait portrait(1200, 1400, {{{550, 700}, 700}});
  const int32_t* points = portrait.outlines().pptOutlines;
  Cut corner(portrait, {points[2 * 81] & ~1, 0, 1200, 1400});
  corner.retouch({.bEnableDespot = 1, .iDespotLevel = 100});
  EXPECT_GT(corner.change(corner.part), 500);

  // Far enough to the right that nothing of the face is left to see. Adding 10 after the rounding
  // keeps the cut even.
  Cut nothing(portrait, {(points[2 * 18] & ~1) + 10, 0, 1200, 1400});
  for (const auto& [feature, levels] : kEveryFeature) {
    if (levels.bEnableSkinSoften) continue;  // which goes by the skin
    nothing.retouch(levels);
    EXPECT_EQ(nothing.change(nothing.part), 0) << feature;
  }
}

TEST(FaceBeautyProcess, theLogSaysWhatIsAskedForEachFace) {
  Portrait pair(320, 160, {{{80, 80}, 60}, {{240, 80}, 60}});
  Cut photo(pair, {0, 0, 320, 160});
  // Each level from 11 to 23 occurs once, so a number in the log can come from one setting only.
  photo.engine.settings.faces[1] = {.bEnableDespot = 1,
                                    .iDespotLevel = 11,
                                    .bEnableSkinSoften = 1,
                                    .iSkinSoftLevel = 12,
                                    .bEnableDepouch = 1,
                                    .iDepouchLevel = 13,
                                    .bEnableEyeShine = 1,
                                    .iEyeShineLevel = 14,
                                    .iEyeShineClarity = 15,
                                    .bEnableIrisShine = 1,
                                    .iIrisShineLevel = 16,
                                    .bEnableLipBeauty = 1,
                                    .iGender = 1,
                                    .iLipColorLevel = 17,
                                    .iLipMoistenLevel = 18,
                                    .iLipGlossLevel = 19,
                                    .iLipSmoothLevel = 20,
                                    .bEnableFacialStereo = 1,
                                    .iFacialStereoLevel = 21,
                                    .iFacialStereoShadowLevel = 22};
  // Two levels here have their switches off. Despot logs its 50 with "Enable = 0", while iris
  // shine has to log level 0 for this face.
  photo.engine.settings.faces[0] = {.iDespotLevel = 50, .iIrisShineLevel = 50, .bEnableBlush = 1, .iBlushLevel = 23};
  const LogCapture log;
  // Without this level the lines of progress wouldn't be logged. It is put back below, so that
  // later tests stay quiet.
  setEngineLogLevel(kLogProgress);
  // Called directly, because Cut::retouch() would give both faces the same levels.
  EXPECT_TRUE(photo.engine.process(*photo.after, *photo.after).ok());
  setEngineLogLevel(kLogFailures);
  for (const char* line :
       {"FaceID = 0 , Despot Enable = 0 ,level = 50", "FaceID = 1 , Despot Enable = 1 ,level = 11",
        "FaceID = 1 , SkinSoften Enable = 1 ,level = 12", "Depouch Enabled. facenum = 1, level = 13",
        "eyeShine level = 14, eyeShine clarity level = 15", "irisShine level = 0", "irisShine level = 16",
        "lip color level = 17, lip gloss level = 19, lip moisten level = 18, lip smooth level = 20, Gender =1",
        "FacialStereoHighLightLevel Enabled. facenum = 1, level = 21",
        "FacialStereoShadowLevel Enabled. facenum = 1, level = 22", "Blush Enabled. level = 23",
        "\tSkinSoften Enabled.", "\tDespot Enabled.", "\tEyeShine Enabled", "\tIrisShine Enabled",
        "\tLipBeauty Enabled."})
    EXPECT_EQ(log.count(line), 1) << line;
}

TEST(FaceBeautyProcess, theLogNamesSettersThatGetNothing) {
  const LogCapture log;
  setEngineLogLevel(kLogProgress);
  EXPECT_EQ(OZKFB_SetColorParam(nullptr, nullptr), kNullArgument);
  EXPECT_EQ(OZKFB_SetAdvancedDespotParam_EXT(nullptr, nullptr, 0), kNullArgument);
  EXPECT_EQ(OZKFB_SetAISkinParam(nullptr, nullptr), kNullArgument);
  setEngineLogLevel(kLogFailures);
  for (const char* line :
       {"    OZKFB_SetColorParam ", "    OZKFB_SetAdvancedDespotParam_EXT ", "    call OZKFB_SetAISkin"})
    EXPECT_EQ(log.count(line), 1) << line;
}

TEST(FaceBeautyProcess, refusesAnImageOfAnotherSizeThanItsFacesCameWith) {
  // Each side is judged on its own: 161 x 180 and 160 x 181 both fit a frame of 161 x 181, but 160
  // x 178 doesn't, since 178 is neither 181 nor 180.
  const struct {
    int width, height, givenWidth, givenHeight;
    bool fits;
  } cases[] = {{160, 180, 80, 180, false}, {160, 180, 159, 180, false}, {160, 180, 160, 179, false},
               {161, 181, 161, 181, true}, {161, 181, 160, 180, true},  {161, 181, 160, 181, true},
               {161, 181, 161, 180, true}, {161, 181, 159, 180, false}, {161, 181, 160, 178, false}};
  for (const PointF centre : {PointF{80, 90}, {30, 90}})  // whole, and cut off
    for (const auto& c : cases) {
      SCOPED_TRACE(::testing::Message() << c.givenWidth << " x " << c.givenHeight << " of " << c.width);
      Portrait portrait(162, 182, {{centre, 90}});
      Cut photo(portrait, {0, 0, c.width, c.height});
      photo.engine.settings.faces.fill({.bEnableLipBeauty = 1, .iLipColorLevel = 100});
      // A view into the photo and not a copy, so change() sees what was retouched through it.
      // After a refusal the photo must still equal `before`.
      const VImage given = imagePart(*photo.after, 0, 0, c.givenWidth, c.givenHeight);
      EXPECT_EQ(photo.engine.process(given, given), c.fits ? Status() : Status(Cause::kInvalid));
      EXPECT_EQ(photo.change(photo.part) > 0, c.fits);
      EXPECT_TRUE(photo.after.intact());
    }
}

TEST(FaceBeautyProcess, aFaceAtTheEdgeDoesntChangeHowOthersAreSoftened) {
  constexpr int kWidth = 720, kHeight = 900;  // with its margins, the frame is wide enough for another pyramid level
  Portrait portrait(kWidth, kHeight, {{{440, 360}, 300}, {{20, 360}, 200}});
  // With one face, the one around x = 20 is still in the picture but unknown to the engine, so the
  // frame gets no margins. With two it does.
  const auto changeOfWholeFace = [&](int faces) {
    Cut photo(portrait, {0, 0, kWidth, kHeight}, faces);
    photo.retouch({.bEnableSkinSoften = 1, .iSkinSoftLevel = 100});
    // Lies about the face at 440 and well away from the other one, whose own softening would
    // otherwise count as a change.
    return static_cast<double>(photo.change({300, 200, 600, 560}));
  };
  EXPECT_NEAR(changeOfWholeFace(2) / changeOfWholeFace(1), 1, 0.05);
}

TEST(FaceBeautyProcess, anAISkinEngineGoesWithItsPhotoEvenWithoutMemory) {
  // NV21 is retouched in place, while BGR needs a second buffer, which may fail before any feature
  // has run.
  for (const bool isNv21 : {true, false})
    for (testing::FailingMemory memory; memory.nextRound();) {
      FaceBeautyEngine engine;
      AISkinEngine* aiSkin = nullptr;
      ASSERT_EQ(keloAISkinCreateEngine(&aiSkin), kOk);
      ASSERT_EQ(OZKFB_SetAISkinParam(&engine, &aiSkin), kOk);
      GuardedImage image = greyPicture(isNv21 ? kPixelNV21 : kPixelBGR, 34, 18);
      // Memory fails only in here, so the AI-skin engine exists in each round. Whatever process()
      // returns, the handle must be null afterwards.
      memory.during([&] { return process(engine, image, image, {&kPainter}); });
      EXPECT_EQ(aiSkin, nullptr);
    }
}

TEST(FaceBeautyProcess, reportsALackOfMemoryAndLeavesThePhotoWhole) {
  const FaceBeautyParam levels = {.bEnableLipBeauty = 1, .iLipColorLevel = 100};
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  // The first face lies within the picture. The second reaches over the left edge, which adds the
  // margins and their buffer to what can fail.
  for (const PointF centre : {PointF{150, 170}, {60, 170}}) {
    Portrait portrait(300, 350, {{centre, 200}});
    const VFACES faces = portrait.faces();
    const VOUTLINES outlines = portrait.outlines();
    const VImage person = VBlk2Img(portrait.person.get());
    GuardedImage photo = portrait.nv21();
    // Goes through the whole life of an engine, so that memory may fail in any of these calls. The
    // first failure skips the rest but not the release.
    const auto retouch = [&](GuardedImage& target) {
      FaceBeautyEngine* engine = nullptr;
      int64_t result = OZKFB_CreateEngine(&engine, 0);
      if (result == kOk) result = OZKFB_SetParam(engine, &levels);
      if (result == kOk) result = OZKFB_PreProcess(engine, photo.get(), &faces, &outlines, &option, &person);
      if (result == kOk) result = OZKFB_Process(engine, photo.get(), target.get());
      OZKFB_ReleaseEngine(engine);
      return result;
    };
    GuardedImage complete = portrait.nv21();
    EXPECT_EQ(retouch(complete), kOk);
    // Lip colour shows in the chroma. If the complete photo equalled the original, the comparison
    // below couldn't tell a retouch from none.
    EXPECT_FALSE(samePixels(plane(*complete, 1), plane(*photo, 1)));
    for (testing::FailingMemory memory; memory.nextRound();) {
      GuardedImage target = portrait.nv21();
      const int64_t result = memory.during([&] { return retouch(target); });
      // Success is allowed although memory has failed, but then the picture has to be the complete
      // one.
      EXPECT_TRUE(result == kOk || (memory.hasFailed() && result == kOutOfMemory)) << result;
      // There is nothing in between: a round that reports a lack of memory leaves the target with
      // the photo's own pixels, never with half a retouch.
      for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(samePixels(plane(*target, i), plane(result == kOk ? *complete : *photo, i)));
    }
  }
}

}  // namespace
}  // namespace kelo
