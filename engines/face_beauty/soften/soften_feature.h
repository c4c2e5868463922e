// Skin soften: blotches, shine and texture of the skin calm down, the shape of the face remains. The skin's colour is
// corrected on the way.
#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

extern const BeautyFeature kSoftenFeature;

}  // namespace kelo
