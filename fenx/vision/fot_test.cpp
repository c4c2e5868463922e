// What is handed to the local rotation for a frame's faces, and the lists that are made of its findings.
#include "fenx/vision/fot.h"

#include <gmock/gmock.h>

#include <vector>

#include "fenx/base/fenx_context.h"
#include "kelo/face_lrot.h"
#include "testing/log_capture.h"

// Stands in for the library's engine: it keeps the outlines it was given and owns the findings it
// hands out.
struct LROT_ENGINE {
  std::vector<int32_t> outlines;
  int32_t pointNum, faceNum;
  int32_t labels[2] = {1, 2};
  int32_t points[60] = {7, 8};  // more than a record holds
  float confidences[2] = {0.25f, 0.5f};
  // Both kinds share the same arrays but differ in length: 10 points for silkworm, and 30 for
  // glass, which takes up all 60 numbers.
  LROT_FACE_RESULT face = {points, 10, confidences, 2, labels, 2, points, 30, confidences, 2, labels, 2};
};

namespace {

LROT_ENGINE engine;
bool exists;
// Engines loaded and not yet unloaded. A load that fails adds 0.
int loaded;
int32_t result;

}  // namespace

// In place of the engine's own. The first face isn't found.
LROT_ENGINE* ozkflrotLoadEngine() {
  loaded += exists;
  return exists ? &engine : nullptr;
}

int32_t ozkflrotUnloadEngine(LROT_ENGINE*) {
  --loaded;
  return 0;
}

int32_t ozkflrotDetectLocalRegion(LROT_ENGINE* engine, const VImage*, const VOUTLINES* outlines, void*,
                                  LROT_FACE_RESULT** results) {
  engine->pointNum = outlines->iOutlineNumOneFace;
  engine->faceNum = outlines->iFacesNum;
  // Copied, because the outlines point into a vector that is gone once process() returns.
  engine->outlines.assign(outlines->pptOutlines, outlines->pptOutlines + 2 * engine->pointNum * engine->faceNum);
  // Starts at 1, so results[0] stays null as process() set it.
  for (int i = 1; i < LROT_MAX_FACES; ++i) results[i] = &engine->face;
  return result;
}

namespace kelo {
namespace {

using ::testing::Each;
using ::testing::ElementsAre;

class FotTest : public ::testing::Test {
 protected:
  // The globals outlive a test, so they are set anew here. Seven faces are two more than the
  // engine takes, and key point {i, k} tells its face and its place in the outline.
  FotTest() {
    exists = true;
    result = 0;
    context_.acquireFaceBuffers();
    faces_.faceNum = 7;
    for (int i = 0; i < 7; ++i) {
      FaceEntry& face = faces_.faces[i];
      face.faceID = 10 + i;
      face.keyPartPointNum[0] = 127;
      for (int k = 0; k < 127; ++k) face.keyPoints[k] = {i, k};
    }
  }
  // Checks after each test that no engine is left loaded, also on the paths that fail.
  ~FotTest() override { EXPECT_EQ(loaded, 0); }

  const testing::LogCapture log_;
  FenxContext context_{nullptr};
  FenxFaceInfo& faces_ = context_.detected;
};

TEST_F(FotTest, takesTheFindingsOfFiveFaces) {
  EXPECT_EQ(FenxFOT::process({}, faces_), kFenxOk);
  EXPECT_EQ(engine.pointNum, 103);
  EXPECT_EQ(engine.faceNum, 5);
  // The first point of the second face, {1, 0}. Had all 127 points been handed over, this place
  // would hold {0, 103} of the first face.
  EXPECT_EQ(engine.outlines[2 * 103], 1);
  EXPECT_EQ(engine.outlines[2 * 103 + 1], 0);
  ASSERT_EQ(faces_.silkwormGlassNum, 5);
  EXPECT_EQ(faces_.silkworm[0].faceID, 10);
  EXPECT_EQ(faces_.silkworm[0].pointNum, 0);
  EXPECT_EQ(faces_.silkworm[4].pointNum, 10);
  EXPECT_EQ(faces_.silkworm[4].points[0].y, 8);
  // 30 points were found, but a record has room for 24.
  EXPECT_EQ(faces_.glass[4].pointNum, 24);
  EXPECT_THAT(faces_.glass[4].label, ElementsAre(1, 2));
  EXPECT_THAT(faces_.glass[4].confidences, ElementsAre(0.25f, 0.5f));
}

TEST_F(FotTest, findsNothingWhereItCantLook) {
  struct Case {
    const char* what;
    void (*spoil)(FenxFaceInfo&);
    int32_t result;
  };
  // The order matters, since result and exists keep their values from case to case. "no engine"
  // comes last because nothing could be detected after it; the 5 still in result doesn't show, as
  // process() returns before detection.
  for (const Case& test :
       {Case{"no face", [](FenxFaceInfo& faces) { faces.faceNum = 0; }, kFenxBadArgument},
        {"an unknown outline", [](FenxFaceInfo& faces) { faces.faces[6].keyPartPointNum[0] = 96; }, kFenxBadArgument},
        {"all faces fail", [](FenxFaceInfo&) { result = 5; }, 5},
        {"no engine", [](FenxFaceInfo&) { exists = false; }, kFenxFailed}}) {
    SCOPED_TRACE(test.what);
    FenxFaceInfo faces = faces_;
    // An old count, to show that process() clears it on each of these paths.
    faces.silkwormGlassNum = 7;
    test.spoil(faces);
    EXPECT_EQ(FenxFOT::process({}, faces), test.result);
    EXPECT_EQ(faces.silkwormGlassNum, 0);
  }
}

TEST_F(FotTest, listsGiveEachFaceAsMuchRoomAsTheLargest) {
  FenxFOT::process({}, faces_);
  FOTBuffer silkworm, glass;
  ASSERT_EQ(allocFOTBuffer(&context_.allocator, faces_, silkworm, glass), kFenxOk);
  EXPECT_EQ(glass.faceNum, 5);
  EXPECT_EQ(glass.pointNum, 24);
  EXPECT_EQ(silkworm.pointNum, 10);
  EXPECT_EQ(silkworm.labelNum, 2);
  EXPECT_EQ(silkworm.points[0].x, 0);
  // The first face has no findings but still takes up 10 points, so the second one starts at index
  // 10.
  EXPECT_EQ(silkworm.points[10].x, 7);
  EXPECT_THAT(std::vector(silkworm.labels, silkworm.labels + 4), ElementsAre(0, 0, 1, 2));
  EXPECT_THAT(std::vector(glass.confidences, glass.confidences + 4), ElementsAre(0, 0, 0.25f, 0.5f));
  freeFOTBuffer(&context_.allocator, silkworm, glass);

  // Without faces nothing is allocated, so there is nothing to free after this.
  faces_.silkwormGlassNum = 0;
  EXPECT_EQ(allocFOTBuffer(&context_.allocator, faces_, silkworm, glass), kFenxOk);
  EXPECT_EQ(glass.points, nullptr);
}

}  // namespace
}  // namespace kelo
