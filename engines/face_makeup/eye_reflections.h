#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo {

// Pulls what shines on an iris towards the iris's own luma, so that a painted catch light isn't one too many. The level
// goes up to 100. `eyeball` is as large as `luma`, and 255 where the lids leave it free.
void calmReflections(Plane luma, ConstPlane eyeball, PointF centre, float radius, int level);

}  // namespace kelo
