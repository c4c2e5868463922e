#pragma once

#include "engines/skin_color/consistency/neck_color.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

// Moves the skin under the mask of a whole frame by the difference between neck and face. Bands give the same as the
// frame at once.
void matchBodyToFace(const LabBodyShift& param, const FramePart& part, const VBLK& mask, const LabPlanes& lab);

}  // namespace kelo
