#pragma once

#include "imagelib/base/face.h"
#include "imagelib/color/color_model.h"

namespace kelo {

// The mean colour of a face's skin between nose and contour, on the side that has more light. What was found out on
// light skin is measured against it.
Bgr cheekColor(const VImage& image, OutlinePoints outline);

}  // namespace kelo
