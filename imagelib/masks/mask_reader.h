// The one reader of masks: whatever a mask shows, everybody gets it the way he wants it.
#pragma once

#include "imagelib/base/mask.h"

namespace kelo {

// Lays a mask of a frame of this size over `out`, which stands for the whole frame and may have any size. What the mask
// names becomes `subject`, 0 or 255, and the rest the other one, also where the mask doesn't reach. Edges are
// interpolated between sizes.
void readMask(const Mask& mask, int frameWidth, int frameHeight, uint8_t subject, Plane out);

}  // namespace kelo
