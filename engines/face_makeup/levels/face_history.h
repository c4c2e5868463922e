// What the last frames of a video say about a face.
#pragma once

#include <array>
#include <utility>

#include "engines/face_makeup/levels/bearable_makeup.h"

namespace kelo {

class FaceHistory {
 public:
  // Levels that follow those of the last frames in small steps; at once where the caller changes his mind, and where
  // the face has just appeared or jumps. `diagonal` is the frame's; the log names the face by its index.
  MakeupLevels follow(int index, const MakeupSubject& subject, const BearableMakeup& makeup, float diagonal);
  // Whether it was open, and whether it was bare between the lips, in most of the last five frames.
  std::pair<bool, bool> followMouth(bool isOpen, bool isBare);
  // Whether the finder was unsure of it in most of the last ten.
  bool followHiddenMouth(float confidence);

 private:
  static constexpr size_t kLevels = sizeof(MakeupLevels) / sizeof(int32_t);

  int frames_ = 0;  // since the face appeared
  std::array<Pixel, kFacePoints> landmarks_ = {};
  std::array<int32_t, kLevels> wishes_ = {}, levels_ = {};
  std::array<int, kLevels> doubtLasts_ = {};  // frames
  // Of the last frames. They start alternating, so that a new face's own soon decide.
  std::array<bool, 5> openMouths_ = {true, false, true, false, true}, bareMouths_ = openMouths_;
  std::array<bool, 10> hiddenMouths_ = {false, true, false, true, false, true, false, true, false, true};
};

}  // namespace kelo
