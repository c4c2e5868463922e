// A picture through the main interface, as a camera service would send it.
#pragma once

#include "kelo/fenx.h"

namespace kelo {

// `wishes` needs no images. What the library logs is dropped.
void processPicture(VImage& picture, uint32_t ability, KeloFenxProcParam wishes, int32_t bokehMode = 0);

}  // namespace kelo
