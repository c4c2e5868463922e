#pragma once

#include <initializer_list>

#include "engines/face_beauty/soften/common/soften_frame.h"

namespace kelo {

struct ControlPoint {
  int32_t x, y;
};
// A smooth curve through points from left to right, from level 0 to 255.
ToneCurve toneCurve(std::initializer_list<ControlPoint> points);

// By the luma of the frame where the mask, which covers all of it, is nearly full. Without such a place both curves
// leave every level as it is.
LightCurves measureLightCurves(const VImage& frame, const VBLK& mask);

// A mask counts less on very dark and very bright skin.
void VUpdataMskByLight(const VImage& frame, const VBLK& mask);

}  // namespace kelo
