#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// The smallest rectangle around all samples above 0; without any an empty one.
VRECT boundsOf(ConstPlane mask);
// The part of a frame of this size in which the mask, laid over the whole and interpolated, may be above 0.
VRECT boundsOf(ConstPlane mask, int frameWidth, int frameHeight);

}  // namespace kelo
