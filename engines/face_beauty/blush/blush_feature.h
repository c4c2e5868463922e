#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

// Gives cheeks a blush in a colour that suits their skin.
extern const BeautyFeature kBlushFeature;

}  // namespace kelo
