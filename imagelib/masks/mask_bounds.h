#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// The smallest rectangle around all samples above 0; without any an empty one.
VRECT boundsOf(ConstPlane mask);

}  // namespace kelo
