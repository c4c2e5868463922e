// What is handed to the local-rotation engine, and what becomes of its findings.
#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "imagelib/base/result.h"
#include "kelo/face_lrot.h"
#include "kelo/outline.h"
#include "phone/ozk_cv.h"
#include "testing/log_capture.h"

// Stands in for the engine's opaque handle and owns the arrays that the results point into, so
// they stay valid after a detection returns.
struct LROT_ENGINE {
  int faces = 0;
  int32_t labels[2] = {1, 2};
  int32_t points[48] = {};
  float confidences[2] = {0.25f, 0.5f};
  LROT_FACE_RESULT results[5] = {};
};

namespace {

LROT_ENGINE engine;
bool loaded = false;

}  // namespace

// In place of the engine's own. The second face isn't found.
LROT_ENGINE* ozkflrotLoadEngine() {
  loaded = true;
  return &engine;
}

int32_t ozkflrotUnloadEngine(LROT_ENGINE*) {
  loaded = false;
  return 0;
}

int32_t ozkflrotDetectLocalRegion(LROT_ENGINE* engine, const VImage*, const VOUTLINES* outlines, void*,
                                  LROT_FACE_RESULT** results) {
  engine->faces = outlines->iFacesNum;
  // Each number equals its own index, so an expected value tells which place it was copied from.
  for (int i = 0; i < 48; ++i) engine->points[i] = i;
  for (int i = 0; i < 5; ++i) {
    // For face 1 all counts are zero while the pointers stay set, so the code under test has to go
    // by the counts.
    const int eyes = i == 1 ? 0 : 2;
    engine->results[i] = {engine->points, 5 * eyes,  engine->confidences, eyes, engine->labels, eyes,
                          engine->points, 12 * eyes, engine->confidences, eyes, engine->labels, eyes};
    results[i] = &engine->results[i];
  }
  return 0;
}

namespace kelo {
namespace {

class OutlineRotation : public ::testing::Test {
 protected:
  int64_t run() { return VFaceOutline_LRot(nullptr, &image_, &outlines_, silkworms_.data(), glasses_.data()); }

  uint8_t pixel_ = 0;
  VImage image_ = {.u32PixelArrayFormat = kPixelNV21, .i32Width = 1, .i32Height = 1, .ppu8Plane = {&pixel_}};
  // Seven faces of 95 points with x and y each, two faces more than the engine has results for.
  std::vector<int32_t> points_ = std::vector<int32_t>(7 * 95 * 2);
  VOUTLINES outlines_ = {.pptOutlines = points_.data(), .iOutlineNumOneFace = 95, .iFacesNum = 7};
  std::array<VLROT_SILKWORM, 7> silkworms_ = {};
  std::array<VLROT_GLASS, 7> glasses_ = {};
};

TEST_F(OutlineRotation, TakesTheFindingsOfFiveFaces) {
  // Leftovers from an earlier picture, which a face without findings must have cleared to 0.
  silkworms_[1].iClass[0] = glasses_[1].iClass[0] = 9;
  void* const tasks = ozkMultithreadInit(nullptr, 1);
  VFaceOutline_LRot_TaskRec task;
  int64_t id;
  ASSERT_EQ(
      VFaceOutline_LRot_AddTask(nullptr, tasks, &image_, &outlines_, silkworms_.data(), glasses_.data(), &task, &id),
      kOk);
  // The task record lies on this stack and its result is read below, so the work has to be
  // finished first.
  ozkSynchronizeTask(tasks, static_cast<int32_t>(id));
  ozkMultithreadUninit(tasks);
  EXPECT_EQ(task.i64Result, kOk);
  EXPECT_FALSE(loaded);
  // The flag also starts as false, so this number is what shows that the detection really ran, and
  // with seven faces cut down to five.
  EXPECT_EQ(engine.faces, 5);
  for (const int face : {0, 4}) {
    EXPECT_EQ(silkworms_[face].iClass[1], 2);
    // Eye 1, point 4, y: 1 * 5 * 2 + 4 * 2 + 1 = 19. For the glasses below, with twelve points an
    // eye, it is 1 * 12 * 2 + 11 * 2 + 1 = 47.
    EXPECT_EQ(silkworms_[face].ptPoints[1][4][1], 19);
    EXPECT_EQ(silkworms_[face].fProb[1], 0.5f);
    EXPECT_EQ(glasses_[face].iClass[0], 1);
    EXPECT_EQ(glasses_[face].ptPoints[1][11][1], 47);
    EXPECT_EQ(glasses_[face].fValue[0], 0.25f);
  }
  EXPECT_EQ(silkworms_[1].iClass[0], 0);
  EXPECT_EQ(glasses_[1].iClass[0], 0);
  // The sixth face is past the limit and keeps the zero it started with.
  EXPECT_EQ(glasses_[5].iClass[0], 0);
}

TEST_F(OutlineRotation, RefusesOutlinesThatItCannotRead) {
  const testing::LogCapture log;
  outlines_.iFacesNum = 0;
  EXPECT_EQ(run(), kDisabled);
  outlines_.iFacesNum = 1;
  // One point more than the 95 a face has here. Having no faces is answered differently, with
  // kDisabled, yet both refusals leave a line in the log.
  outlines_.iOutlineNumOneFace = 96;
  EXPECT_EQ(run(), kInvalidValue);
  EXPECT_EQ(log.count("VFaceOutline_LRot"), 2);
}

}  // namespace
}  // namespace kelo
