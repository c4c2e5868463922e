#pragma once

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

// Sharpens the luma of an eye where it is dark or bright, and not its finest detail. Clarity goes from 1 to 100; 0
// means 50.
Status sharpenPyramid(void* pool, int clarity, VImage& eye);

}  // namespace kelo
