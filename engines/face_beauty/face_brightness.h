#pragma once

#include "kelo/image.h"

namespace kelo {

// The mean luma inside a face's contour, of which the outline's first 18 points are taken; 255 when it can't be
// measured.
int CalcFaceYMean(void* pool, const VImage& image, const int32_t* outline);

}  // namespace kelo
