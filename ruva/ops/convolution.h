// What the back ends' convolutions have in common, which is all but how they multiply.
#pragma once

#include "ruva/ops/code_product.h"
#include "ruva/ops_table.h"

namespace kelo {

// With filters of its own for each input channel.
inline bool isDepthwise(const _vtensor_& input, const conv_param& param) {
  return param.group > 1 && param.group == input.c;
}

// Refuses layers whose shapes don't fit, and groups of several channels.
Status outputStageOf(_vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias, const conv_param& param,
                     OutputStage& stage);

// Brings a convolution to a product of matrices for each band of an image's rows.
void convolve(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
              const OutputStage& stage, const conv_param& param,
              void (*multiply)(const OpsContext& context, const CodeProduct& band, const OutputStage& stage));

}  // namespace kelo
