#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// Lays `above` over `below` as strongly as the mask says, 0 to 255. The three planes have one size and may share their
// samples; the mask covers them, whatever its own size.
void mergeThroughMask(ConstPlane below, ConstPlane above, ConstPlane mask, Plane out);

}  // namespace kelo
