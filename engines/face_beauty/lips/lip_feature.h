#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

// Gives lips colour, softness and shine, and fills their wrinkles.
extern const BeautyFeature kLipFeature;

}  // namespace kelo
