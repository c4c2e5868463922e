#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// Reduces a plane by averaging what each target pixel covers, parts of pixels included; where either side grows, both
// are interpolated with weights of the same cells.
Status resizeArea(ConstPlane source, Plane target);

}  // namespace kelo
