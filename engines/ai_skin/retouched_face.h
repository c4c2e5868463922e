#pragma once

#include "kelo/image.h"

namespace kelo {

// A face of a frame that was retouched elsewhere, and is to come back into it.
struct RetouchedFace {
  int face = 0;                    // its index among the frame's faces
  VRECT rect = {};                 // what the pictures show of the frame; all edges are even
  const VImage* skin = nullptr;    // NV21, of any size
  const VImage* detail = nullptr;  // what the frame has beyond its own copy of that size; null: nothing comes on top
};

}  // namespace kelo
