#pragma once

#include <span>

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// The kernel runs along the rows, then along the columns, and counts in full whatever its values add up to. Where it
// reaches beyond the plane, the rest of it does. The destination, of the same size, may be the source.
Status filterSeparably(void* pool, Threads threads, const ConstPlane& source, const Plane& destination,
                       std::span<const float> kernel);

}  // namespace kelo
