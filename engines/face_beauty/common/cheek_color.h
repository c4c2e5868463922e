#pragma once

#include "imagelib/base/face.h"
#include "imagelib/color/color_model.h"

namespace kelo {

// The mean colour of a face's skin between nose and contour, on the side that has more light. What was found out on
// light skin is measured against it.
Bgr cheekColor(const VImage& image, OutlinePoints outline);

// That of the cheek below an eye, 0 or 1, as far from it as the eye is wide.
Yuv colorBelowEye(const VImage& image, OutlinePoints outline, int eye);

}  // namespace kelo
