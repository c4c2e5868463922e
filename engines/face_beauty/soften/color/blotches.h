#pragma once

#include <algorithm>

#include "engines/face_beauty/soften/common/soften_frame.h"
#include "imagelib/color/hsv_planes.h"
#include "imagelib/color/lab_planes.h"
#include "imagelib/filters/guided_filter.h"

namespace kelo {

struct BlotchFilter {
  int radius = 0;
  int level = 0;           // 0 to 100
  bool withLight = false;  // evens out lightness along with the colours

  // What values are divided by before they are smoothed: the distance of a or b from grey, and of a colour from white.
  static constexpr float kLargest = 128, kFarthest = 160;
  GuidedFilter ofMagnitudes() const { return {2 * radius, 4, eps()}; }
  GuidedFilter ofDistances() const { return {radius, std::max(radius / 3, 1), eps()}; }

 private:
  float eps() const { return static_cast<float>(std::min(level, 100)) * 1e-5f; }
};

// Evens out patches of colour. The mask covers the whole frame.
Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const LabPlanes& lab);
Status evenBlotches(void* pool, const FramePart& place, const VBLK& mask, const BlotchFilter& filter,
                    const HsvPlanes& hsv);

}  // namespace kelo
