// What is known of a frame's people, after something has moved them in it. Outlines and masks go along, so that later
// steps find them where the picture has them.
#pragma once

#include "engines/face_shape/warp_grid.h"
#include "fenx/base/vision.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// The grid is that of their frame.
Status movePeople(const WarpGrid& grid, Threads threads, Vision& vision);

}  // namespace kelo
