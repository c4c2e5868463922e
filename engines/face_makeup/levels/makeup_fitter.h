// Levels that suit the faces of a frame: less where a face is small, turned, badly lit or half hidden.
#pragma once

#include <array>
#include <vector>

#include "engines/face_makeup/frame.h"
#include "engines/face_makeup/levels/face_history.h"
#include "engines/face_makeup/levels/light.h"

namespace kelo {

class MakeupFitter {
 public:
  // From now on, faces are lit as in this frame, or as usual.
  void lookAtLight(const MakeupFrame& frame);
  void forgetLight() { light_ = {}; }

  // One for each face of the frame. A video's levels follow those of its last frames.
  std::vector<FittedMakeup> fit(const MakeupFrame& frame);

 private:
  LightShares sharedLight(const MakeupFrame& frame, int people);

  SceneLight light_;
  int framesToLight_ = 0;  // of a video, until the next look at it
  std::array<FaceHistory, kMadeUpFaces> histories_;
  LightShares lastBest_;
  int lastPeople_ = 0;
};

}  // namespace kelo
