#pragma once

#include <cstdint>

#include "imagelib/base/plane.h"

namespace kelo {

// Reduces a plane by averaging what each target pixel covers, parts of pixels included; where either side grows, both
// are interpolated with weights of the same cells. kCvOk or kCvOutOfMemory.
int32_t resizeArea(ConstPlane source, Plane target);

}  // namespace kelo
