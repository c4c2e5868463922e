// Quarter turns are transpositions of a plane that stands on its head.
#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// Rows become columns. Both planes count bytes; an element of `elementBytes` moves whole.
void transpose(const ConstPlane& source, const Plane& destination, int elementBytes);

}  // namespace kelo
