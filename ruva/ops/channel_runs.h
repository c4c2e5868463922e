// A tensor as runs of codes of one channel, which lets one loop serve both orders of its elements.
#pragma once

#include <cstdint>

#include "ruva/vtensor.h"

namespace kelo {

// Calls body(channel, first code, codes) for one run after the other.
template <class Body>
void forEachChannelRun(const _vtensor_& tensor, tensor_format format, Body&& body) {
  const int64_t plane = int64_t{tensor.h} * tensor.w;
  const int64_t run = format == FMT_NCHW ? plane : 1;
  const int64_t groups = format == FMT_NCHW ? tensor.n : tensor.n * plane;
  int64_t first = 0;
  for (int64_t group = 0; group < groups; ++group)
    for (int channel = 0; channel < tensor.c; ++channel, first += run) body(channel, first, run);
}

}  // namespace kelo
