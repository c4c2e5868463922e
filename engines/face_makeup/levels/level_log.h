// What the log says about the makeup that a face gets, and how long it took to find out.
#pragma once

#include <array>
#include <chrono>

#include "engines/face_makeup/levels/face_view.h"
#include "kelo/makeup_template.h"

namespace kelo {

// Says that a step starts, and at its end how long it took.
class LoggedStep {
 public:
  // The ending gets the name and the milliseconds.
  explicit LoggedStep(const char* name, const char* ending = "%s End,time=%.2f\n");
  ~LoggedStep();
  LoggedStep(const LoggedStep&) = delete;
  LoggedStep& operator=(const LoggedStep&) = delete;

 private:
  const char* name_;
  const char* ending_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

// How sure the finder is of each part of a face, and how far that carries makeup.
void logCertainties(bool isVideo, const Face& face, const std::array<float, 10>& certainties);
// What of a face's view weakens makeup.
void logView(bool isVideo, const FaceView& view, bool hasOpenMouth);

// Levels of a photo, and those of a video before and after they follow the last frame's.
enum class LevelStage { kPhoto, kVideoIn, kVideoOut };
// Kind by kind; of a pair, the right one comes first, and last what was wished for.
void logLevels(LevelStage stage, int face, const MakeupLevelRecord& levels, const MakeupParam& wishes);

}  // namespace kelo
