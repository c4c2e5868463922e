#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// The mean luma inside a face's contour, of which the outline's first 18 points are taken; 255 when it can't be
// measured.
int CalcFaceYMean(void* pool, const VImage& image, OutlinePoints outline);

}  // namespace kelo
