// From the level that a user asks for to the strengths of each stage on a frame.
#pragma once

#include "engines/face_beauty/soften/common/soften_param.h"
#include "imagelib/base/face.h"

namespace kelo {

inline constexpr int kHighestSoftenLevel = 150;

// The parameters of a level from 0 to the highest for a frame of this size, changed as the advanced settings say.
SkinSoftenParam softenParamOf(int level, const AdvancedSoftenParam& advanced, int width, int height);

// Fits the parameters to that frame: smaller ones have fewer pyramid levels and leave the finest out.
void fitToFrame(SkinSoftenParam& param, int width, int height);

}  // namespace kelo
