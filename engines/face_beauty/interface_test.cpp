/*
 * Runs the exported functions on drawn portraits and looks at the frame that features would get
 * from the engine. The search for eye regions is replaced by a function in this program, which
 * returns known places and counts its calls; its two static variables are shared by the tests, so
 * a test sets the one it relies on. Most tests go through a fixture that holds an engine and a
 * picture of two faces, and several prepare one engine repeatedly to see that nothing of an
 * earlier photo is left.
 */
#include <gmock/gmock.h>

#include <limits>
#include <numeric>

#include "engines/face_beauty/engine.h"
#include "engines/face_lrot/eye_regions.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/outline/outline_record.h"
#include "standins/mempool/counting_pool.h"
#include "testing/portrait.h"

namespace kelo {

// Counts the calls of the replaced search. Tests set it to 0 right before the call that they
// watch.
static int searches = 0;
// What the replaced search answers. As it outlives a test, one that needs success sets it anew.
static Status searchResult;

// In place of the library's own. Point i of face f lies at (100 f + i, 100 f + i).
Status findEyeRegions(const VImage&, std::span<Face> faces, Threads) {
  // Counted before the result is looked at, so failed searches count too.
  ++searches;
  if (!searchResult.ok()) return searchResult;
  for (int32_t place = 0; Face & face : faces) {
    // The labels differ on purpose: folds have 0 and 1, glasses 1 and 1, so a mix-up of the two
    // records or of the two eyes shows.
    face.folds = {.labels = {2, {0, 1}}, .points = {10}, .confidences = {2, {0.5f, 0.25f}}};
    face.glasses = {.labels = {2, {1, 1}}, .points = {24}, .confidences = {2, {0.5f, 0.25f}}};
    for (int32_t i = 0; i < 24; ++i) face.folds.points[i] = face.glasses.points[i] = {place + i, place + i};
    face.eyesSearched = true;
    place += 100;
  }
  return {};
}

namespace {

using ::testing::ElementsAre;
using testing::GuardedBlock;
using testing::GuardedImage;
using ::testing::IsEmpty;
using testing::Portrait;

VImage asImage(const VBLK& mask) { return VBlk2Img(&mask); }

// The engine is a plain member here and not made by OZKFB_CreateEngine, so tests can reach its
// settings and findings directly.
class PreProcess : public ::testing::Test {
 protected:
  int64_t run(Portrait& portrait, const FBPreProcessOption* option = nullptr, const VImage* mask = nullptr) {
    // The image and the records live only as long as this call, so what known() shows afterwards
    // has to be held by the engine.
    GuardedImage image = portrait.nv21();
    const VFACES faces = portrait.faces();
    const VOUTLINES outlines = portrait.outlines();
    return OZKFB_PreProcess(&engine, image.get(), &faces, &outlines, option, mask);
  }

  // What features would get.
  BeautyFrame known() { return engine.frame(findings); }

  FaceBeautyEngine engine;
  // A member and not a local of known(), because the frame is built from it and is used after that
  // function returns.
  BeautyFindings findings;
  Portrait pair = Portrait(320, 160, {{{80, 80}, 60}, {{240, 80}, 60}});
};

TEST(FaceBeautyEngine, returnsItsMemoryToThePool) {
  // Only the address of this variable matters: it tells the counting pool's blocks apart from
  // others.
  int pool;
  FaceBeautyEngine* engine = nullptr;
  ASSERT_EQ(OZKFB_CreateEngine_EXT(&engine, &pool, 0), kOk);
  // The engine is one block, under the name of the function that asked for it.
  EXPECT_THAT(liveBlocks(&pool), ElementsAre("OZKFB_CreateEngine_EXT"));
  Portrait portrait(160, 208);
  GuardedImage image = portrait.nv21();
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  const VImage mask = asImage(*portrait.person);
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  EXPECT_EQ(OZKFB_PreProcess(engine, image.get(), &faces, &outlines, &option, &mask), kOk);
  // Preparing an image takes further blocks from the same pool, which the release has to return as
  // well.
  EXPECT_GT(liveBlocks(&pool).size(), 1);
  EXPECT_EQ(OZKFB_ReleaseEngine(engine), kOk);
  EXPECT_THAT(liveBlocks(&pool), IsEmpty());
  EXPECT_EQ(OZKFB_ReleaseEngine(nullptr), kOk);
}

TEST_F(PreProcess, hidesNothingOfTheFacesFromTheFeatures) {
  ASSERT_EQ(run(pair), kOk);
  const BeautyFrame frame = known();
  const VOUTLINES expected = pair.outlines();
  ASSERT_EQ(frame.request.faces.size(), 2u);
  for (int i = 0; i < 2; ++i) {
    const Face& face = frame.request.faces[i];
    EXPECT_EQ(face.box.left, pair.faces().pRects[i].left);
    ASSERT_EQ(face.landmarks, kFacePoints);
    // Compares the points as one run of numbers, x and y in turn, with the caller's array; face i
    // starts at 2 * kFacePoints * i.
    EXPECT_TRUE(std::equal(&face.points[0].x, &face.points[kFacePoints].x, expected.pptOutlines + 2 * kFacePoints * i));
    EXPECT_EQ(face.confidences.count, expected.iConfidNum);
    // The caller's poses have three values a face, so this is the second one of face i.
    EXPECT_EQ(face.pose[1], expected.pOutPose[3 * i + 1]);
  }
}

TEST_F(PreProcess, movesPlacesIntoTheImageAndKeepsWhatFits) {
  GuardedImage image(kPixelNV21, 40, 30);
  VRECT rect = {-5, -6, 70, 80};
  // Two faces of 320 points, more than a record keeps. The numbers count up from -10, so point i
  // of the first face is (2i - 10, 2i - 9).
  std::vector<int32_t> points(2 * 320 * 2);
  std::iota(points.begin(), points.end(), -10);
  std::vector<float> confidences(2 * 40);
  // The first confidence of the second face. It is found again only if the copy steps by the
  // caller's 40 values and not by the 32 that are kept.
  confidences[40] = 0.75f;
  const VFACES faces = {&rect, 1};
  const VOUTLINES outlines = {points.data(), 320, 2, confidences.data(), 40};
  ASSERT_EQ(OZKFB_PreProcess(&engine, image.get(), &faces, &outlines, nullptr, nullptr), kOk);

  const Faces found = known().request.faces;
  const VRECT& inside = found[0].box;
  EXPECT_THAT((std::array{inside.left, inside.top, inside.right, inside.bottom}), ElementsAre(0, 0, 39, 29));
  EXPECT_EQ(found[0].landmarks, kFacePoints);
  // Point 5 is (0, 1) as given, the first that needs no move; the ones before it have negative
  // places.
  EXPECT_EQ(found[0].points[5], (Pixel{0, 1}));
  EXPECT_EQ(found[0].points[6], (Pixel{2, 3}));
  // The second face starts at the number 630, far outside, and ends up in the last column and row.
  EXPECT_EQ(found[1].points[0], (Pixel{39, 29}));
  EXPECT_EQ(found[0].confidences.count, 32);
  EXPECT_EQ(found[1].confidences.count, 32);
  EXPECT_EQ(found[1].confidence(), 0.75f);
}

TEST_F(PreProcess, takesFramesThatAreTooNarrowToBeMirrored) {
  for (const auto& [width, height] : {std::pair(1, 40), {40, 1}, {1, 1}}) {
    GuardedImage image(kPixelNV21, width, height);
    std::vector<int32_t> points(2 * kFacePoints);
    // The remainders run up to width + 1 and height + 1, two places beyond the last pixel, so the
    // face is cut off and would ask for margins if the frame could be mirrored.
    for (int i = 0; i < kFacePoints; ++i) points[2 * i] = i % (width + 2), points[2 * i + 1] = i % (height + 2);
    const VFACES faces = {};
    const VOUTLINES outlines = {points.data(), kFacePoints, 1};
    EXPECT_EQ(OZKFB_PreProcess(&engine, image.get(), &faces, &outlines, nullptr, nullptr), kOk);
    EXPECT_EQ(known().request.faces.size(), 1u);
  }
}

TEST_F(PreProcess, aPlaceBeyondEveryPictureSpoilsNone) {
  constexpr int32_t kLeast = std::numeric_limits<int32_t>::min(), kMost = std::numeric_limits<int32_t>::max();
  // The first face lies close to the left side, so the frame needs a margin there; the second gets
  // the extreme places below.
  Portrait cutOff(320, 160, {{{10, 80}, 60}, {{240, 80}, 60}});
  GuardedImage image = cutOff.nv21();
  const VOUTLINES outlines = cutOff.outlines();
  std::vector<Face> faces = facesOf(&outlines);
  faces[1].points[0] = {kLeast, kLeast};
  faces[1].points[1] = {kMost, kMost};
  faces[1].box = {kLeast, kLeast, kMost, kMost};
  // Calls the engine directly, with records changed by hand, no mask and no needs.
  ASSERT_TRUE(engine.prepare(*image, faces, {}, 0).ok());
  const BeautyFrame frame = known();
  EXPECT_GT(frame.corner.x, 0) << "for the first face";
  EXPECT_LT(frame.corner.x, 60);
  const Face& held = frame.request.faces[1];
  // With such a box the second face is hardly seen. Its points are held to the frame and then
  // moved by the margin, so the least place becomes the frame's corner and the greatest its last
  // pixel, 319 and 159 further.
  EXPECT_EQ(held.points[0], frame.corner);
  EXPECT_EQ(held.points[1], (Pixel{frame.corner.x + 319, frame.corner.y + 159}));
  EXPECT_EQ(held.box.right, frame.corner.x + 319);
}

TEST_F(PreProcess, forgetsTheImageBeforeAlsoWhenItRefuses) {
  GuardedImage image(kPixelNV21, 320, 160);
  // The second image has a format and a size but no planes.
  const VImage mask = asImage(*pair.person), noPixels = {kPixelNV21, 320, 160};
  const FBPreProcessOption withMask = {.bUsingSkinSegment = 1};
  VFACES faces = pair.faces(), tooMany = faces;
  tooMany.iFaceNum = 9;
  const VFACES nobody = {};
  const VOUTLINES outlines = pair.outlines(), noOutlines = {};
  const struct {
    const char* name;
    const VImage* image;
    const VFACES* faces;
    const VOUTLINES* outlines;
    int64_t result;
  } cases[] = {
      {"nine faces", image.get(), &tooMany, &outlines, kNullArgument},
      {"no image", nullptr, &faces, &outlines, kNullArgument},
      {"no faces record", image.get(), nullptr, &outlines, kNullArgument},
      {"no outlines record", image.get(), &faces, nullptr, kNullArgument},
      {"no pixels", &noPixels, &faces, &outlines, kDisabled},
      {"nobody there", image.get(), &nobody, &noOutlines, kOk},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Each case starts from a prepared photo with a mask, so that there is something to forget.
    ASSERT_EQ(run(pair, &withMask, &mask), kOk);
    ASSERT_TRUE(known().people);
    EXPECT_EQ(OZKFB_PreProcess(&engine, c.image, c.faces, c.outlines, nullptr, nullptr), c.result);
    // Also holds for the last case, which succeeds: an image with nobody in it replaces the faces
    // before.
    EXPECT_TRUE(known().request.faces.empty());
    EXPECT_FALSE(known().people);
  }
  EXPECT_EQ(OZKFB_PreProcess(nullptr, image.get(), &faces, &outlines, nullptr, nullptr), kNullArgument);
}

// Inversion comes before binarising: 255 turns into 0 and stays 0, while 1 turns into 254 and then
// 255. The other order would give 0 for 1.
TEST_F(PreProcess, invertsAndBinarisesTheMaskWhateverItsPitch) {
  constexpr uint8_t kValues[] = {0, 1, 7, 200, 255};
  const struct {
    bool inverted, perFaceColor;
    std::array<uint8_t, 5> expected;
  } cases[] = {{false, false, {0, 1, 7, 200, 255}},
               {true, false, {255, 254, 248, 55, 0}},
               {false, true, {0, 255, 255, 255, 255}},
               {true, true, {255, 255, 255, 255, 0}}};
  // The gap is added to each row, so the mask's pitch differs from its width of 5.
  for (const int gap : {0, 3, 12})
    for (const auto& c : cases) {
      SCOPED_TRACE(::testing::Message() << "gap " << gap << " inverted " << c.inverted << " per face "
                                        << c.perFaceColor);
      GuardedBlock<uint8_t> mask(5, 3, gap);
      for (int y = 0; y < 3; ++y) std::copy_n(kValues, 5, mask.plane().row(y));
      const SkinColorParam color = {};
      // Set before the image is prepared, since the colour per face decides what becomes of the
      // mask.
      ASSERT_EQ(OZKFB_SetColorParam_EXT(&engine, &color, c.perFaceColor), kOk);
      const VImage maskImage = asImage(*mask.get());
      const FBPreProcessOption option = {.bUsingSkinSegment = 1, .bInvertSkinSegment = c.inverted};
      ASSERT_EQ(run(pair, &option, &maskImage), kOk);
      const Mask people = known().people;
      ASSERT_EQ(people.samples.width, 5);
      EXPECT_EQ(people.subject, 255);
      EXPECT_TRUE(known().mattedPeople);
      for (int y = 0; y < 3; ++y)
        EXPECT_TRUE(std::equal(c.expected.begin(), c.expected.end(), people.samples.row(y))) << "row " << y;
      const ConstPlane instances = known().instances;
      // With a colour per face the values from before binarising are kept too: column 2 holds 7,
      // or 255 - 7 = 248 when inverted. -1 stands for no such plane.
      EXPECT_EQ(instances.data ? instances.row(1)[2] : -1, !c.perFaceColor ? -1 : c.inverted ? 248 : 7);
      EXPECT_TRUE(mask.intact());
    }
}

TEST_F(PreProcess, fitsTheMaskToImagesOfEveryFormat) {
  const VFACES faces = pair.faces();
  const VOUTLINES outlines = pair.outlines();
  const VImage mask = asImage(*pair.person);
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  GuardedImage nv21 = pair.nv21(), bgr(kPixelBGR, 320, 160), bgra(kPixelBGRA, 320, 160);
  // One picture in three formats, each converted from the one before, so the masks can be held to
  // the same bounds.
  ASSERT_TRUE(convertImage(*nv21, *bgr).ok() && convertImage(*bgr, *bgra).ok());
  for (GuardedImage* image : {&nv21, &bgr, &bgra}) {
    SCOPED_TRACE((*image)->u32PixelArrayFormat);
    ASSERT_EQ(OZKFB_PreProcess(&engine, image->get(), &faces, &outlines, &option, &mask), kOk);
    const Mask matted = known().mattedPeople;
    ASSERT_TRUE(matted);
    // The matted mask has a size of its own: row 256 would lie below an image 160 high. The first
    // place is on a person, the second in the background.
    EXPECT_GT(matted.samples.row(256)[128], 200);
    EXPECT_LT(matted.samples.row(10)[256], 50);
  }
}

TEST_F(PreProcess, forgetsRetouchedFacesThatTheirCallerMayHaveFreed) {
  GuardedImage image = pair.nv21();
  const FBGtrParam given = {.bEnable = 1, .nFace = 1};
  const auto knowsThem = [&] { return engine.settings.retouchedFaces.nFace == 1; };
  const auto set = [&] { EXPECT_EQ(OZKFB_SetGTRParam(&engine, &given), kOk); };
  const auto process = [&] { EXPECT_EQ(OZKFB_Process(&engine, image.get(), image.get()), kOk); };
  set();
  // Set before preparing, and not used yet, so the faces outlast this call and the processing
  // after it.
  ASSERT_EQ(run(pair), kOk);
  process();
  EXPECT_TRUE(knowsThem()) << "for the same photo";
  // The second preparation stands for the next photo. The faces were used by then and are gone.
  ASSERT_EQ(run(pair), kOk);
  EXPECT_FALSE(knowsThem());
  process();
  set();
  ASSERT_EQ(run(pair), kOk);
  EXPECT_TRUE(knowsThem()) << "which came after the photo before";
  // Both calls are refused, and yet the first marks the faces as used and the second drops them.
  EXPECT_EQ(OZKFB_Process(&engine, nullptr, nullptr), kNullArgument);
  EXPECT_EQ(OZKFB_PreProcess(&engine, nullptr, nullptr, nullptr, nullptr, nullptr), kNullArgument);
  EXPECT_FALSE(knowsThem()) << "whatever became of either";
}

TEST_F(PreProcess, goesOnWithoutAMask) {
  const VImage mask = asImage(*pair.person), noMask = {};
  VImage tornMask = mask;
  // One byte less than a row needs, which makes the mask unusable though it has pixels.
  tornMask.pi32Pitch[0] = mask.i32Width - 1;
  const struct {
    const char* name;
    FBPreProcessOption option;
    const VImage* mask;
  } cases[] = {{"switched off", {.bUsingSkinSegment = 0, .bInvertSkinSegment = 1}, &mask},
               {"null", {.bUsingSkinSegment = 1, .bInvertSkinSegment = 1}, nullptr},
               {"without pixels", {.bUsingSkinSegment = 1, .bInvertSkinSegment = 1}, &noMask},
               {"rows longer than its pitch", {.bUsingSkinSegment = 1}, &tornMask}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A mask that can't be used is no error: the faces are prepared as usual, only without people.
    // Inverting nothing mustn't yield a mask either.
    EXPECT_EQ(run(pair, &c.option, c.mask), kOk);
    EXPECT_FALSE(known().people);
    EXPECT_EQ(known().request.faces.size(), 2u);
  }
}

TEST_F(PreProcess, measuresSkinWithTheEngineThatItsColourNames) {
  // Going back and forth shows that the result of the other mode doesn't stay behind.
  for (const int32_t mode : {1, 0, 1}) {
    SCOPED_TRACE(mode);
    const SkinColorParam color = {
        .bEnabled = 1, .iSkinColorMode = mode, .fTargetH = 0.5f, .fTargetS = 0.25f, .fTargetV = 0.8f};
    ASSERT_EQ(OZKFB_SetColorParam(&engine, &color), kOk);
    ASSERT_EQ(run(pair), kOk);
    const BeautyFrame frame = known();
    ASSERT_EQ(frame.skinColor != nullptr, mode == 0);
    ASSERT_EQ(frame.skinColorLab != nullptr, mode == 1);
    // The lightness of one mode is divided by 100, so that one bound serves both.
    EXPECT_GT(mode == 0 ? frame.skinColor->color.s : frame.skinColorLab->states[0].skinL / 100, 0.3f);
  }
  GuardedImage gray(kPixelGray, 320, 160);
  const VFACES faces = pair.faces();
  const VOUTLINES outlines = pair.outlines();
  // A gray image is accepted, but no skin colour comes of it.
  ASSERT_EQ(OZKFB_PreProcess(&engine, gray.get(), &faces, &outlines, nullptr, nullptr), kOk);
  EXPECT_EQ(known().skinColorLab, nullptr) << "nothing of the photo before";
}

TEST_F(PreProcess, looksForGlassesWhenAsked) {
  // The failure in the middle has to clear what the first round found, and the third shows that
  // the engine recovers.
  for (const bool found : {true, false, true}) {
    SCOPED_TRACE(found);
    searchResult = found ? Status() : Cause::kInvalid;
    const FBPreProcessOption option = {.bEnableLRot2 = 1};
    // A failed search doesn't fail the preparation.
    ASSERT_EQ(run(pair, &option), kOk);
    EXPECT_EQ(known().request.faces[1].eyesSearched, found);
    EXPECT_EQ(known().request.faces[1].glasses.isAt(0), found);
    // The folds' first label is 0 in the replaced search, so this holds in every round, also in
    // those where glasses are found.
    EXPECT_FALSE(known().request.faces[1].folds.isAt(0));
  }
  // Without options no search is wanted: none is made, and the glasses of the last round are gone.
  searches = 0;
  ASSERT_EQ(run(pair), kOk);
  EXPECT_EQ(searches, 0);
  EXPECT_FALSE(known().request.faces[1].glasses.isAt(0));
}

TEST_F(PreProcess, leavesTheEyesToACallerWhoSearchesThem) {
  searchResult = {};
  GuardedImage image = pair.nv21();
  VOUTLINES outlines = pair.outlines();
  FBLRotParam silkworm = {}, glasses = {};
  // No face, and more than the search takes, are refused before it is called.
  for (const int faces : {0, 6}) {
    outlines.iFacesNum = faces;
    EXPECT_EQ(OZKFB_GetLRotParam(&engine, image.get(), &outlines, &silkworm, &glasses), kNullArgument);
  }
  outlines.iFacesNum = 2;
  ASSERT_EQ(OZKFB_GetLRotParam(&engine, image.get(), &outlines, &silkworm, &glasses), kOk);
  EXPECT_THAT((std::array{silkworm.iFaceNum, silkworm.iClassNum, silkworm.iPointNum, silkworm.iProbabilityNum}),
              ElementsAre(2, 2, 10, 2));
  EXPECT_EQ(glasses.iPointNum, 24);
  // Two labels a face, so index 3 is the second label of the second face.
  EXPECT_EQ(silkworm.piClass[3], 1);
  // Point 9 of the second face, after the 10 of the first: 100 + 9 = 109. For the glasses below,
  // 24 points come before and point 23 lies at 123.
  EXPECT_EQ(silkworm.pptPoints[10 + 9][1], 109);
  EXPECT_EQ(glasses.pptPoints[24 + 23][0], 123);
  EXPECT_EQ(glasses.pfProbability[2], 0.5f);

  const FBPreProcessOption option = {.bEnableLRot1 = 1};
  searches = 0;
  // The option asks for a search, but the caller has already made one for these faces, and its
  // result is taken instead.
  ASSERT_EQ(run(pair, &option), kOk);
  EXPECT_EQ(searches, 0);
  // The points of the second eye start at 12, so its number 11 is point 23 of the face, at 123.
  EXPECT_EQ(known().request.faces[1].glasses.pointsOf(1)[11].x, 123);
}

}  // namespace
}  // namespace kelo
