// Levels that suit the faces of a frame: less where a face is small, turned, badly lit or half hidden.
#pragma once

#include <vector>

#include "engines/face_makeup/frame.h"

namespace kelo {

class MakeupLevels {
 public:
  // One for each face of the frame. A video's levels follow those of its last frames.
  std::vector<FittedMakeup> fit(const MakeupFrame& frame);
};

}  // namespace kelo
