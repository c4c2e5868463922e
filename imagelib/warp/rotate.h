// Quarter turns and vertical flips. Source and destination are different buffers.
#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/rotate.h"

namespace kelo {

// The planes count bytes; an element of `elementBytes` moves whole.
void turnPlane(Threads threads, const ConstPlane& source, const Plane& destination, RotateType type, int elementBytes);

// Any format with 8-bit samples, the same on both sides. A quarter turn exchanges width and height.
Status turnImage(Threads threads, const VImage& source, const VImage& destination, RotateType type);

}  // namespace kelo
