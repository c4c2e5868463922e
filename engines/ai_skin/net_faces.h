#pragma once

#include <span>
#include <vector>

#include "imagelib/base/face.h"
#include "kelo/ai_skin_texture.h"
#include "kelo/rotate.h"

namespace kelo {

// A face that the network will see.
struct NetFace {
  int face;         // its index among the frame's faces
  VRECT rect;       // the part of the frame; all edges are even
  RotateType turn;  // what makes it upright
  int netSize;      // pixels on each side
};

// The clearest faces, or the largest where nobody knows their outlines: as many as an AISkinImageList holds. Doubtful
// and tiny ones among them are left out, and no others take their place. Network sizes are those that the phone has
// models for.
std::vector<NetFace> chooseFaces(Faces faces, int frameWidth, int frameHeight, std::span<const int> netSizes);

}  // namespace kelo
