#pragma once

#include "imagelib/base/face.h"
#include "kelo/image.h"

namespace kelo {

// Fades blush where the skin below it, in an NV21 picture, is redder than elsewhere. The blush starts at a corner in
// its own pixels, of which each covers `scale` of the picture's on both sides.
void spareRedSkin(const VImage& picture, OutlinePoint corner, int scale, Plane blush);

}  // namespace kelo
