#include "engines/face_makeup/levels/face_history.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace kelo {
namespace {

int32_t stepTowards(int32_t goal, int32_t last, int32_t step) {
  if (std::abs(goal - last) < step) return goal + (last - goal) / 2;
  return goal > last ? last + step : last - step;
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

MakeupLevelRecord FaceHistory::follow(const MakeupSubject& subject, const BearableMakeup& makeup, float diagonal) {
  constexpr int kUnsteady = 3;            // frames until a new face is found reliably
  constexpr float kJump = 150.0f / 1800;  // of the diagonal
  constexpr int kMindChange = 11, kStep = 3, kStepInDoubt = 15, kDoubtLasts = 6;
  const OutlinePoints landmarks = subject.face.outline();
  const bool isNew = frames_ < kUnsteady || meanWay(landmarks_, landmarks) > kJump * diagonal;
  frames_ = std::min(frames_ + 1, kUnsteady);
  std::ranges::copy(landmarks, landmarks_.begin());

  using Levels = std::array<int32_t, kLevels>;
  const auto goals = std::bit_cast<Levels>(makeup.levels), doubts = std::bit_cast<Levels>(makeup.doubts);
  const auto wishes = std::bit_cast<Levels>(wishedLevels(subject.wishes));
  for (size_t i = 0; i < kLevels; ++i) {
    sinceDoubt_[i] = doubts[i] != 0 ? 0 : std::min(sinceDoubt_[i] + 1, kDoubtLasts + 1);
    const int32_t step = sinceDoubt_[i] <= kDoubtLasts ? kStepInDoubt : kStep;
    const bool atOnce = isNew || wishes[i] == 0 || std::abs(wishes[i] - wishes_[i]) > kMindChange;
    levels_[i] = atOnce ? goals[i] : stepTowards(goals[i], levels_[i], step);
  }
  wishes_ = wishes;
  return std::bit_cast<MakeupLevelRecord>(levels_);
}

bool FaceHistory::followMouth(bool isOpen) { return countWith(isOpen, openMouths_) >= 3; }
bool FaceHistory::followHiddenMouth(float confidence) { return countWith(confidence < 0.85f, hiddenMouths_) >= 7; }

}  // namespace kelo
