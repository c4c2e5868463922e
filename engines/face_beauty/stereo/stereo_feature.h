#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

// Gives faces back the light and shadow that a flat photo takes from them.
extern const BeautyFeature kFacialStereoFeature;

}  // namespace kelo
