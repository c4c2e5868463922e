#pragma once

#include "engines/skin_soften/common/soften_frame.h"
#include "imagelib/color/hsv_planes.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

struct BlotchFilter {
  int radius = 0;
  int level = 0;           // 0 to 100
  bool withLight = false;  // evens out lightness along with the colours
};

// Evens out patches of colour. The mask covers the whole frame.
Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const LabPlanes& lab);
Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const HsvPlanes& hsv);

}  // namespace kelo
