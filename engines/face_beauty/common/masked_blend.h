#pragma once

#include "kelo/image.h"

namespace kelo {

// Lays an NV21 image over another of the same size as far as the mask covers it, times a strength from 0 to 1.
void blendThroughMask(const VImage& source, const VBLK& mask, float strength, const VImage& destination);

}  // namespace kelo
