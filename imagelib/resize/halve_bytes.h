// 2 x 2 means of 8-bit planes, many pixels at a time.
#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// The planes hold one channel or two interleaved ones.
template <int kChannels>
void halveBytes(ConstPlane source, Plane target, int firstRow, int endRow);

extern template void halveBytes<1>(ConstPlane, Plane, int, int);
extern template void halveBytes<2>(ConstPlane, Plane, int, int);

}  // namespace kelo
