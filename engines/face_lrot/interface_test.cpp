// The engine on drawn people, some of whom wear glasses.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "engines/face_lrot/eye_regions.h"
#include "engines/face_lrot/testing/drawn_eyes.h"
#include "imagelib/base/log.h"
#include "imagelib/base/result.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/face_lrot.h"
#include "kelo/outline.h"
#include "phone/ozk_cv.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::Portrait;

// Puts the faces 300 pixels apart: three of them get x = 150, 450 and 750, each in the middle of
// its own stretch of the picture.
std::vector<testing::FacePlace> inRow(int faces) {
  std::vector<testing::FacePlace> places;
  for (int i = 0; i < faces; ++i) places.push_back({{150.0f + 300 * static_cast<float>(i), 190}, 230});
  return places;
}

// Everybody wears glasses.
class LrotEngine : public ::testing::Test {
 protected:
  // One more than the engine looks at, so that the tests also see what becomes of a face beyond
  // its limit.
  static constexpr int kFaces = 6;

  LrotEngine() : portrait_(300 * kFaces, 360, inRow(kFaces)) {
    // Has to come before nv21(), or the picture would show bare faces.
    wearGlasses(portrait_);
    image_ = portrait_.nv21();
    outlines_ = portrait_.outlines();
  }

  int32_t detect(LROT_ENGINE* engine) {
    return ozkflrotDetectLocalRegion(engine, image_.get(), &outlines_, nullptr, results_.data());
  }
  // As nobody found it.
  void loseEye(int face) { outlines_.pptOutlines[2 * (outlines_.iOutlineNumOneFace * face + kRightEye.first)] = 0; }

  Portrait portrait_;
  // Only a start value, which the constructor replaces with the portrait.
  testing::GuardedImage image_{kPixelNV21, 2, 2};
  VOUTLINES outlines_;
  std::array<LROT_FACE_RESULT*, LROT_MAX_FACES> results_ = {};
};

TEST_F(LrotEngine, looksAtFiveFacesAndForgetsTheLastImage) {
  LROT_ENGINE* const engine = ozkflrotLoadEngine();
  ASSERT_TRUE(engine);
  EXPECT_EQ(detect(engine), 0);
  for (const LROT_FACE_RESULT* face : results_) {
    EXPECT_EQ(face->iStatus, 0);
    // Both eyes together: 2 x 5 points for the folds and, below, 2 x 12 for the glasses, with one
    // confidence and one label for each eye.
    EXPECT_THAT((std::array{face->iSilkwormPointNum, face->iSilkwormConfidenceNum, face->iSilkwormLabelNum}),
                ElementsAre(10, 2, 2));
    EXPECT_THAT((std::array{face->iGlassPointNum, face->iGlassConfidenceNum, face->iGlassLabelNum}),
                ElementsAre(24, 2, 2));
    EXPECT_EQ(face->pGlassLabels[0], 1);
    EXPECT_GT(face->pGlassConfidences[1], 0.5f);
  }

  // The second look gets two faces, the first without an eye. Face 0 now fails and face 4 is no
  // longer there, so both must have lost what the first look found, and their labels must still be
  // readable as -1.
  outlines_.iFacesNum = 2;
  loseEye(0);
  EXPECT_EQ(detect(engine), 0);
  EXPECT_EQ(results_[0]->iStatus, 5);
  EXPECT_EQ(results_[1]->iStatus, 0);
  for (const int face : {0, 4}) {
    EXPECT_EQ(results_[face]->iGlassLabelNum, 0) << face;
    EXPECT_EQ(results_[face]->pGlassLabels[1], -1) << face;
    EXPECT_EQ(results_[face]->pSilkwormLabels[0], -1) << face;
  }
  // With the failed face alone no face succeeds, so its 5 becomes the answer of the whole call.
  outlines_.iFacesNum = 1;
  EXPECT_EQ(detect(engine), 5);
  EXPECT_EQ(ozkflrotUnloadEngine(engine), 0);
}

TEST_F(LrotEngine, anEyeOfASinglePixelLeavesTheOtherItsGlasses) {
  outlines_.iFacesNum = 1;
  int32_t* const corner = outlines_.pptOutlines + 2 * kRightEye.first;
  // Copies the eye's first corner over the point six further on, its other corner. With both on
  // one pixel, EyePlace leads every place of the patch to that pixel.
  std::copy_n(corner, 2, corner + 2 * 6);
  LROT_ENGINE* const engine = ozkflrotLoadEngine();
  EXPECT_EQ(detect(engine), 0);
  EXPECT_EQ(results_[0]->pGlassLabels[0], 1);
  const int32_t* const points = results_[0]->pGlassPoints;
  // Numbers 24 to 47 are points 12 to 23, those of the right eye, which come after the left eye's.
  // All must have fallen onto the corner; i % 2 picks its x or y.
  for (int i = 24; i < 48; ++i) EXPECT_EQ(points[i], corner[i % 2]);
  EXPECT_EQ(ozkflrotUnloadEngine(engine), 0);
}

TEST_F(LrotEngine, readsOnlyThePointsOfOutlines) {
  // Reading through address 8 would crash, so the test passes only if both ways into the search
  // leave these fields alone.
  outlines_.pOutConfidence = outlines_.pOutPose = reinterpret_cast<float*>(8);  // as in a record that nobody cleared
  LROT_ENGINE* const engine = ozkflrotLoadEngine();
  EXPECT_EQ(detect(engine), 0);
  EXPECT_EQ(ozkflrotUnloadEngine(engine), 0);
  std::array<VLROT_SILKWORM, kFaces> folds;
  std::array<VLROT_GLASS, kFaces> glasses;
  EXPECT_EQ(VFaceOutline_LRot(nullptr, image_.get(), &outlines_, folds.data(), glasses.data()), kOk);
}

TEST_F(LrotEngine, oneFailedFaceLeavesTheOthersTheirFindings) {
  loseEye(0);
  std::vector<Face> faces(kFaces);
  readOutlines(outlines_, faces);
  EXPECT_TRUE(findEyeRegions(*image_, faces).ok());
  // Face 0 counts as searched although it failed, because others in the same call succeeded. The
  // sixth face is past the limit and stays unsearched.
  for (int i = 0; i < kFaces; ++i) {
    EXPECT_EQ(faces[i].eyesSearched, i < LROT_MAX_FACES) << i;
    EXPECT_EQ(faces[i].glasses.labels.count, i > 0 && i < LROT_MAX_FACES ? 2 : 0) << i;
  }
  // When no face succeeds, the call itself fails and the face isn't marked as searched.
  EXPECT_EQ(findEyeRegions(*image_, std::span(faces).first(1)), Status::ofLibrary(kNoEyes));
  EXPECT_FALSE(faces[0].eyesSearched);
}

TEST_F(LrotEngine, refusesWhatItCantRead) {
  const testing::LogCapture log;
  LROT_ENGINE* const engine = ozkflrotLoadEngine();
  EXPECT_EQ(detect(nullptr), 2);
  // Spoils one field at a time and puts the old value back, so that each refusal has a single
  // cause.
  for (const auto& [field, value] : {std::pair{&VOUTLINES::iFacesNum, 0}, {&VOUTLINES::iOutlineNumOneFace, 127}}) {
    const int32_t old = std::exchange(outlines_.*field, value);
    EXPECT_EQ(detect(engine), 2);
    outlines_.*field = old;
  }
  // Only the outline of 127 points logs this line; a record without faces is turned away before
  // its outline is looked at.
  EXPECT_EQ(log.count("iOutlinesNum error"), 1);
  int32_t* const points = std::exchange(outlines_.pptOutlines, nullptr);
  EXPECT_EQ(detect(engine), 2);
  outlines_.pptOutlines = points;
  // The format isn't among the checked arguments, so this gets as far as the search and fails
  // there for each face, with 5 instead of 2.
  image_->u32PixelArrayFormat = kPixelARGB;
  EXPECT_EQ(detect(engine), 5);
  image_->ppu8Plane[0] = nullptr;
  EXPECT_EQ(detect(engine), 2);
  // The refused call wrote nothing; the pointer and the count of 0 are left from the look before
  // it.
  EXPECT_EQ(results_[0]->iGlassPointNum, 0);
  EXPECT_EQ(ozkflrotUnloadEngine(engine), 0);
  EXPECT_EQ(ozkflrotUnloadEngine(nullptr), 2);
}

TEST_F(LrotEngine, findsNothingWithoutMemory) {
  outlines_.iFacesNum = 1;
  for (testing::FailingMemory memory; memory.nextRound();) {
    const int32_t result = memory.during([&] {
      LROT_ENGINE* const engine = ozkflrotLoadEngine();
      // A load that fails counts as 5 too, so that it doesn't matter whether memory ran out while
      // loading or while looking. Only a round in which nothing failed may give 0.
      const int32_t detected = engine ? detect(engine) : 5;
      ozkflrotUnloadEngine(engine);
      return detected;
    });
    EXPECT_EQ(result, memory.hasFailed() ? 5 : 0);
  }
}

TEST(LrotLog, hasALevelOfItsOwn) {
  testing::LogCapture log;
  // Each entry is the level, the answer and the lines that a load then logs. The second 0 silences
  // the log again, so that the line after the refused 6 proves the return to level 1. That also
  // leaves the usual level to later tests.
  for (const auto& [level, result, lines] : {std::array{0, 0, 0}, {5, 0, 1}, {-1, 2, 1}, {0, 0, 0}, {6, 2, 1}}) {
    EXPECT_EQ(ozklrotSetDebugLevel(level), result);
    log.clear();
    ozkflrotUnloadEngine(ozkflrotLoadEngine());
    EXPECT_EQ(log.count(ozkflrotlGetVersion().text), lines) << level;
  }
}

TEST_F(LrotEngine, tellsMoreOfItsLookAtEachLevel) {
  LROT_ENGINE* const engine = ozkflrotLoadEngine();
  outlines_.iFacesNum = 2;
  // The lost eye gives the engine something to warn of, which level 2 needs to differ from level
  // 1.
  loseEye(1);
  testing::LogCapture log;
  for (const int level : {1, 2, 3, 4}) {
    ozklrotSetDebugLevel(level);
    log.clear();
    EXPECT_EQ(detect(engine), 0);
    const auto lines = log.lines();
    // Each level lets through priorities one lower: level 1 stops at kLogError, level 4 at three
    // below it.
    EXPECT_EQ(std::ranges::min(lines, {}, &testing::LogCapture::Line::priority).priority, kLogError + 1 - level);
  }
  // The log was cleared before each look, so these counts are of the look at level 4 alone.
  for (const char* line : {"LROT_DETECT_RIGHT", "forward_dec_LEFT", "forward_dec_RIGHT", "detectleft-ret=2"})
    EXPECT_EQ(log.count(line), 1) << line;
  // The level belongs to the whole process and would otherwise carry over to other tests.
  ozklrotSetDebugLevel(1);
  ozkflrotUnloadEngine(engine);
}

// By the function for engines that keep no records of their own.
TEST_F(LrotEngine, servesOutlinesOfFiveFacesInATask) {
  std::array<VLROT_SILKWORM, kFaces> folds = {};
  std::array<VLROT_GLASS, kFaces> glasses = {};
  // A leftover in the record of the face that fails, which must be overwritten with 0.
  glasses[1].iClass[0] = 9;
  loseEye(1);
  void* const tasks = ozkMultithreadInit(nullptr, 1);
  VFaceOutline_LRot_TaskRec task;
  int64_t id;
  ASSERT_EQ(
      VFaceOutline_LRot_AddTask(nullptr, tasks, image_.get(), &outlines_, folds.data(), glasses.data(), &task, &id),
      kOk);
  // The task writes into `task`, `folds` and `glasses`, so nothing may be read before it has
  // ended.
  ozkSynchronizeTask(tasks, static_cast<int32_t>(id));
  ozkMultithreadUninit(tasks);
  EXPECT_EQ(task.i64Result, kOk);
  // The sixth record isn't written at all; its 0 is from the initialiser above.
  for (int i = 0; i < kFaces; ++i) EXPECT_EQ(glasses[i].iClass[0], i != 1 && i < LROT_MAX_FACES) << i;
  const int32_t* const leftEnd = glasses[4].ptPoints[1][0];
  EXPECT_LT(leftEnd[0], glasses[4].ptPoints[1][6][0]);
}

}  // namespace
}  // namespace kelo
