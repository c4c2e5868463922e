// What the makeup engine knows of a frame and its faces. Whoever looks for something takes the frame; nothing is kept
// from one photo to the next but what a video's smoothing keeps itself.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <vector>

#include "face_model/makeup_levels.h"
#include "imagelib/base/face.h"
#include "imagelib/base/point.h"
#include "kelo/face_makeup.h"

namespace kelo {

inline constexpr int kMadeUpFaces = KELOFM_MAX_FACES;  // of a frame; more keep their own looks

inline bool asksForMakeup(const MakeupParam& wishes) {
  auto levels = std::bit_cast<std::array<int32_t, MAKEUP_LEVELS>>(wishes);
  std::fill_n(&levels[offsetof(MakeupParam, iReserved) / sizeof(int32_t)], std::size(wishes.iReserved), 0);
  return std::ranges::any_of(levels, [](int32_t level) { return level != 0; });
}

struct MakeupSubject {
  // All 103 landmarks, not limited to the frame, or none of a face that isn't in it. `face.lips` and `face.glasses` are
  // empty where nobody looked.
  Face face;
  MakeupParam wishes = {};        // levels as the caller wants them, 0 to 100
  std::optional<bool> openMouth;  // where the caller knows
  bool hidesLips = false;         // somebody looked for them in vain

  bool wantsMakeup() const { return asksForMakeup(wishes); }
};

struct MakeupFrame {
  VImage image = {};  // its size counts; its planes may be missing
  bool isVideo = false;
  Mask skin, people;
  std::array<int32_t, 2> lightKinds = {};  // what plain and physically based light falls on: 0 faces, 1 eyes, 2 lips
  // Whether the caller looks if mouths are open. For those who don't, nothing gets weaker near the frame's border.
  bool hasLipStatus = false;
  std::vector<MakeupSubject> faces;  // as many as there are, in the caller's order
};

// How far a hairline usually lies above the brows, in lengths of the way from the brows down to the nostrils.
inline constexpr float kUsualHairline = 0.8f;

// What `levels/` makes of one face.
struct FittedMakeup {
  MakeupLevels levels;                  // 0 where the kind can't be seen or wouldn't suit
  std::array<bool, 2> closedEyes = {};  // left and right
  bool hasOpenMouth = false;            // as whoever draws lips sees it
  bool isMouthBare = false;             // between the lips lies more than a line
  bool isMouthHidden = false;           // by a hand, for example
  float hairline = kUsualHairline;
  int lipLuma = 140;  // the middle one on the lips
};

}  // namespace kelo
