#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Bilinear; pixel centres of both sizes lie on each other.
Status resizeFloats(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& target);

}  // namespace kelo
