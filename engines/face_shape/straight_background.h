// Reshapes heads without bending what stands behind them.
#pragma once

#include <span>

#include "engines/face_shape/deformation.h"
#include "engines/face_shape/warp_grid.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

struct HeadShape {
  Deformation skull;  // comes first; most have none
  Deformation face;
  // From 0 to 1: how freely it shifts a little, as a whole, where the background would have to stretch too much.
  float looseness = 0;
};

// Makes a grid that nothing moves yet carry the heads: each gets its shape.
// Everything else follows so that upright and level lines stay straight. What lies on the frame's border stays on it.
Status carry(std::span<const HeadShape> heads, Threads threads, WarpGrid& grid);

}  // namespace kelo
