#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// The mean luma inside a face's contour, of which the outline's first 18 points are taken; 255 where it has no area.
Status CalcFaceYMean(void* pool, const VImage& image, OutlinePoints outline, int& mean);

}  // namespace kelo
