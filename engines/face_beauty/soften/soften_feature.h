// Skin soften: blotches, shine and coarse texture of the skin calm down, pores and the shape of the face remain. The
// skin's colour is corrected on the way.
#pragma once

#include "engines/face_beauty/common/feature.h"

namespace kelo {

extern const BeautyFeature kSoftenFeature;

}  // namespace kelo
