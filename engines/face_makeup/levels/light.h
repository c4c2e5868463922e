// The light of a scene, as far as it decides how much makeup looks right.
#pragma once

#include <array>
#include <vector>

#include "engines/face_makeup/frame.h"

namespace kelo {

// All lumas are those that light skin would have in the same light.
struct FaceLight {
  float face = 145;
  std::array<float, 3> spots = {150, 150, 150};  // on the left cheek, the right cheek and the chin
  float darkEyes = 1;                            // the share of the open eyes that is dark, as irises are
  int lips = 140;                                // as they are, within what renderers expect
  bool isMouthGapRed = false;                    // lips that touch, whatever their landmarks say
};

struct SceneLight {
  // What a picture that is too dark, too bright or blown out leaves of makeup; the second for soft, large areas.
  float share = 1, softShare = 1;
  std::vector<FaceLight> faces;  // as many as the frame had
};

// Of a frame with luma in its first plane. A video's levels shall not change with what passes by, so that there only
// the faces as a whole and their eyes count.
SceneLight measureLight(const MakeupFrame& frame);
FaceLight measureLight(const VImage& image, const Face& face, bool isVideo);

}  // namespace kelo
