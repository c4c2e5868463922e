// Eye shine and iris shine: clearer eyes with brighter whites, and irises with contrast and light.
#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

extern const BeautyFeature kEyeFeature;

}  // namespace kelo
