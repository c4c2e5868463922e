/*
 * Runs a quantised convolution by first working out the output stage, which checks the layer and
 * can fail, and then choosing between the depthwise kernel and the general path, whose matrix
 * products multiplyChannelMajor computes through gemmlowp.
 */
#include "ruva/lowp/gemm.h"
#include "ruva/lowp/lowp_ops.h"
#include "ruva/ops/convolution.h"
#include "ruva/ops/depthwise.h"

namespace kelo {

Status lowp_ops_conv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                     _vtensor_* bias, const conv_param& param) {
  OutputStage stage = {.bias = std::pmr::vector<int32_t>(context.memory)};
  KELO_RETURN_IF_ERROR(outputStageOf(input, output, weights, bias, param, stage));
  if (isDepthwise(input, param)) {
    depthwise_u8(context, input, output, weights, stage, param);
    return {};
  }
  convolve(context, input, output, weights, stage, param, multiplyChannelMajor);
  return {};
}

}  // namespace kelo
