#pragma once

#include "imagelib/base/histogram.h"
#include "imagelib/base/plane.h"

namespace kelo {

// The luma where a mask of the same size isn't 0.
Histogram lumaUnder(ConstPlane mask, ConstPlane luma);

}  // namespace kelo
