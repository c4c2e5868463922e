#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// Each sample becomes the largest one up to `radius` rows and columns away. Both planes have one size and may be one.
Status dilate(void* pool, ConstPlane source, Plane target, int radius);

}  // namespace kelo
