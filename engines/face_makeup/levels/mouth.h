#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// Whether the gap that landmarks leave between the lips shows lips: then they touch. The picture is NV12, NV21 or YV12;
// in others nothing is red.
bool isGapAsRedAsLips(const VImage& image, OutlinePoints landmarks);

}  // namespace kelo
