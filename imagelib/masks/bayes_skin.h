#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// How likely each pixel is skin by its colour, 0 to 255. The mask covers the whole image, whatever its size; it is
// empty when that fails.
Status findSkinByColor(void* pool, const VImage& image, Plane mask);

}  // namespace kelo
