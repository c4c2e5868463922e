#pragma once

#include <initializer_list>

#include "engines/face_beauty/soften/common/soften_frame.h"

namespace kelo {

// A smooth curve through points from left to right, from level 0 to 255.
Status toneCurve(std::initializer_list<Pixel> points, ToneCurve& curve);

// By the luma of the frame where the mask, which covers all of it, is nearly full. Without such a place both curves
// leave every level as it is.
Status measureLightCurves(const VImage& frame, const VBLK& mask, LightCurves& curves);

// A mask counts less on very dark and very bright skin.
void fadeInExtremeLight(const VImage& frame, const VBLK& mask);

}  // namespace kelo
