#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// 255 on smooth areas of the luma, 0 on edges and texture.
Status findFlatAreas(void* pool, const ConstPlane& luma, const Plane& flat);
// From the means around each sample, which `flat` brings along.
Status findFlatAreas(void* pool, const ConstPlane& luma, float sensitivity, const Plane& flat);

}  // namespace kelo
