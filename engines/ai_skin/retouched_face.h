#pragma once

#include "kelo/image.h"

namespace kelo {

// A face of a frame that was retouched elsewhere, and is to come back into it.
struct RetouchedFace {
  int face = 0;                  // its index among the frame's faces
  VRECT rect = {};               // the part of the frame that the picture shows; all edges are even
  const VImage* skin = nullptr;  // NV21, of any size
};

}  // namespace kelo
