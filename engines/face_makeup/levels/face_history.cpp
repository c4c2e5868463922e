/*
 * Smooths levels and states of the mouth over the frames of a video. FaceHistory keeps one face's
 * landmarks, wishes and levels from call to call, so each face needs its own, and each method
 * expects one call per frame, in order.
 */
#include "engines/face_makeup/levels/face_history.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engines/face_makeup/makeup_log.h"

namespace kelo {
namespace {

// Half of a short way, a step of a long one.
int32_t stepTowards(int32_t goal, int32_t last, float step) {
  // With a step of 3, 50 moves towards 80 by the whole step, to 53, but towards 52 by half the
  // way, to 51.
  const auto from = static_cast<float>(last), to = static_cast<float>(goal), way = std::abs(from - to);
  const float staying = way < step ? 0.5f : 1 - step / (way + 1e-6f);
  return static_cast<int32_t>(staying * from + (1 - staying) * to);
}

float meanWay(OutlinePoints from, OutlinePoints to) {
  float sum = 0;
  for (size_t i = 0; i < from.size(); ++i) sum += length(placeOf(to[i]) - placeOf(from[i]));
  return sum / static_cast<float>(from.size());
}

// How many of the last frames had something, this one included.
template <size_t kFrames>
int64_t countWith(bool now, std::array<bool, kFrames>& last) {
  std::ranges::rotate(last, last.begin() + 1);
  last.back() = now;
  return std::ranges::count(last, true);
}

}  // namespace

MakeupLevels FaceHistory::follow(int index, const MakeupSubject& subject, const BearableMakeup& makeup,
                                 float diagonal) {
  constexpr int kUnsteady = 3;  // frames until a new face is found reliably
  constexpr float kDiagonal = 1800, kJump = 150;
  constexpr int kMindChange = 11, kDoubtLasts = 6;
  constexpr float kStep = 3, kStepInDoubt = 15;
  const OutlinePoints landmarks = subject.face.outline();
  // Must be measured before landmarks_ is overwritten below. It is scaled to a diagonal of 1800:
  // 80 pixels at a diagonal of 900 count as 160, which is a jump.
  const float way = frames_ > 0 ? meanWay(landmarks_, landmarks) * kDiagonal / diagonal : 0;
  const bool isNew = frames_ < kUnsteady || way > kJump;
  makeupLog.progress(
      "SmoothLevel: faceid = %d, pfOutlineDist = %f, bOutlineIsVldCur = %d, bOutlineIsVldPre = %d, "
      "lPreIsResetZero = %d, lResetZeroCount = %d\n",
      index, way, 1, frames_ > 0, isNew, frames_ < kUnsteady ? frames_ + 1 : 0);
  frames_ = std::min(frames_ + 1, kUnsteady);
  std::ranges::copy(landmarks, landmarks_.begin());

  using Levels = std::array<int32_t, kLevels>;
  const auto goals = std::bit_cast<Levels>(makeup.levels), doubts = std::bit_cast<Levels>(makeup.doubts);
  const auto wishes = std::bit_cast<Levels>(wishedLevels(subject.wishes));
  for (size_t i = 0; i < kLevels; ++i) {
    // The frame in doubt and the six after it take the larger step.
    doubtLasts_[i] = doubts[i] != 0 ? kDoubtLasts + 1 : std::max(doubtLasts_[i] - 1, 0);
    const float step = doubtLasts_[i] > 0 ? kStepInDoubt : kStep;
    // Wishes are compared with the last frame's, so one that grows by 5 a frame is still followed
    // in steps.
    const bool atOnce = isNew || wishes[i] == 0 || std::abs(wishes[i] - wishes_[i]) > kMindChange;
    levels_[i] = atOnce ? goals[i] : stepTowards(goals[i], levels_[i], step);
  }
  wishes_ = wishes;
  return std::bit_cast<MakeupLevels>(levels_);
}

std::pair<bool, bool> FaceHistory::followMouth(bool isOpen, bool isBare) {
  // The alternating start lets a new face's first frame decide: true makes three, false leaves
  // two.
  return {countWith(isOpen, openMouths_) >= 3, countWith(isBare, bareMouths_) >= 3};
}
bool FaceHistory::followHiddenMouth(float confidence) { return countWith(confidence < 0.85f, hiddenMouths_) >= 7; }

}  // namespace kelo
