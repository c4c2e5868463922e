#pragma once

#include "ruva/ops/code_product.h"
#include "ruva/ops_table.h"

namespace kelo {

// A convolution in which output channel o sees only input channel o * c / output channels. The first `tiesUp` channels
// round ties up.
void depthwise_u8(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  const OutputStage& stage, const conv_param& param, int tiesUp = 0);

}  // namespace kelo
