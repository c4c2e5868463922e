// Walls, sand and wood can have the colour of pale skin.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// How much of a skin colour an NV21 frame takes, 0 to 1: less when much beside its faces is pale. The mask names what
// has the colour of skin, and covers the whole frame.
Status findZoomForSkinOutside(const VImage& frame, Faces faces, const VBLK& skin, float& zoom);

// The same, from the share of the skin's colour that lies beside the faces and from its saturation there.
float zoomForSkinOutside(float share, float saturation);

}  // namespace kelo
