// How much of the makeup that callers wish a face can take: less where it is small, turned, badly lit or half hidden.
#pragma once

#include "engines/face_makeup/levels/face_view.h"
#include "engines/face_makeup/levels/light.h"

namespace kelo {

// What the light on a face leaves of makeup, and eyes that are paler than they should be; the second for colours that
// would glow in the dark.
struct LightShares {
  float gentle = 1, strict = 1;
};
LightShares sharesIn(const FaceLight& light);

struct MakeupConditions {
  bool isVideo = false;
  bool isAlone = true;                // the only face of the frame
  bool hasLipStatus = false;          // as of a MakeupFrame
  std::array<int32_t, 2> lightKinds;  // as of a MakeupFrame
  float sceneShare = 1, softSceneShare = 1;
  std::array<bool, 2> hiddenEyes = {};  // by the head
  FaceLight light;
  LightShares lightShares;
};

// The levels that callers wish, before anything weakens them.
MakeupLevels wishedLevels(const MakeupParam& wishes);

struct BearableMakeup {
  MakeupLevels levels;
  // Not 0 where nothing but doubt about a part's place lowers the level: such a level may change at any frame.
  MakeupLevels doubts;
};
BearableMakeup bearableMakeup(const MakeupSubject& subject, const FaceView& view, const MakeupConditions& conditions);

}  // namespace kelo
