#pragma once

#include <cstdint>

#include "ruva/ops_table.h"
#include "ruva/requantise.h"

namespace kelo {

// A convolution in which output channel o sees only input channel o * c / output channels.
void depthwise_u8(Threads threads, _vtensor_& input, _vtensor_& output, _vtensor_& weights, const int32_t* bias,
                  const FixedPointScale& scale, const conv_param& param);

}  // namespace kelo
