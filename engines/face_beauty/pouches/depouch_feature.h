#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

// Takes away the bags and dark rings under the eyes.
extern const BeautyFeature kDepouchFeature;

}  // namespace kelo
