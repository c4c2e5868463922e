// Removes blemishes from faces, and leaves alone what belongs to them.
#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

extern const BeautyFeature kDespotFeature;

}  // namespace kelo
