#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// Whether the gap that landmarks leave between the lips shows lips: then they touch. False without an NV21 picture.
bool isGapAsRedAsLips(const VImage& image, OutlinePoints landmarks);

}  // namespace kelo
