#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// What a mask of skin leaves out in the middle of a face is skin, too: a shine, a shade, a mole. Only what is connected
// with the plane's border stays out. All edges become soft.
Status closeSkin(void* pool, Plane skin);

}  // namespace kelo
