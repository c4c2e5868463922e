// Box means over the (2 * radius + 1) square around each sample, clipped at the borders. Source and destination have
// one size and may share their samples.
#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

enum class Quotient {
  kRounded,  // half up
  kStepped,  // as the phone's vector units divide: a mean that should be whole may come out one lower
};

Status smoothBox(void* pool, Threads threads, const ConstPlane& source, const Plane& destination, int64_t radius,
                 Quotient quotient);

// Only where the mask is set, which covers a whole frame at its own scale. The source starts at the frame's row `top`.
Status smoothBoxUnder(void* pool, Threads threads, const VBLK& mask, int top, const ConstPlane& source,
                      const Plane& destination, int64_t radius);

}  // namespace kelo
