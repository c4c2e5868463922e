/*
 * Runs the convolutions of one back end and decides which of them take over the relu behind them.
 * qopt_ops_conv first derives the output stage, then sends depthwise convolutions to depthwise_u8
 * and the others to convolve, with qopt_multiply for the products. A relu in the context is
 * applied on the second path only, which agrees with qopt_takes_relu refusing depthwise
 * convolutions.
 */
#include "ruva/ops/convolution.h"
#include "ruva/ops/depthwise.h"
#include "ruva/qopt/product.h"
#include "ruva/qopt/qopt_ops.h"

namespace kelo {
namespace {

bool hasKernel(const conv_param& p, int height, int width) { return p.kernel_h == height && p.kernel_w == width; }
bool hasStride(const conv_param& p, int vertical, int horizontal) {
  return p.stride_h == vertical && p.stride_w == horizontal;
}
bool isDilated(const conv_param& p) { return p.dilation_h != 1 || p.dilation_w != 1; }

// How many channels of a depthwise convolution round ties up. Networks are tuned to it.
int channelsThatTieUp(const _vtensor_& input, const _vtensor_& output, const _vtensor_* bias, const conv_param& p) {
  if (output.c != input.c) return 0;
  const bool sameSize =
      hasKernel(p, 3, 3) && hasStride(p, 1, 1) && !isDilated(p) && p.pad_top == 1 && p.pad_bottom == 1;
  // Of 20 channels 16 tie up. With 16 channels, a bias and the 3x3 kernel above none do, but
  // without the bias all 16 do.
  return sameSize && bias && input.c % 8 == 0 ? 0 : input.c / 8 * 8;
}

}  // namespace

// Above 255 such a relu sees other codes than one of its own. Networks are tuned to which convolutions take it over.
bool qopt_takes_relu(const _vtensor_& input, const _vtensor_& output, const _vtensor_* bias, const conv_param& p) {
  if (!bias || isDepthwise(input, p)) return false;
  const bool wholeRows = p.pad_top == 0 && p.pad_bottom == 0;
  // An unpadded 1x1 kernel is decided here alone; a padded one goes on to the rules below.
  if (hasKernel(p, 1, 1) && wholeRows && p.pad_left == 0 && p.pad_right == 0)
    return hasStride(p, 1, 1) && output.c % 4 == 0;
  if (isDilated(p) || output.c % 8 != 0) return false;
  if (input.c == 3)
    return (hasKernel(p, 5, 1) || hasKernel(p, 3, 1)) && hasStride(p, 2, 1) && p.pad_top == p.kernel_h / 2 &&
           input.h == 2 * output.h && output.w % 4 == 0;
  // The two shapes that are left out: a single output pixel, and 3x3 kernels at stride 1 whose
  // output width is a multiple of 4. A width of 30 is taken over, 32 is not.
  const bool onePixel = output.h == 1 && output.w == 1 && hasStride(p, 1, 1);
  const bool wholeBlocks = hasKernel(p, 3, 3) && hasStride(p, 1, 1) && output.w % 4 == 0;
  return input.c % 4 == 0 && !onePixel && !wholeBlocks && (p.kernel_h > 1 || wholeRows);
}

Status qopt_ops_conv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                     _vtensor_* bias, const conv_param& param) {
  OutputStage stage = {.bias = std::pmr::vector<int32_t>(context.memory)};
  KELO_RETURN_IF_ERROR(outputStageOf(input, output, weights, bias, param, stage));
  if (isDepthwise(input, param)) {
    depthwise_u8(context, input, output, weights, stage, param, channelsThatTieUp(input, output, bias, param));
    return {};
  }
  if (context.relu) {
    // This needs the convolution's own next_quant, so it has to come before the relu's replaces
    // it. From then on the output is described by the relu's quantisation.
    KELO_RETURN_IF_ERROR(fusedReluOf(output.next_quant, *context.relu, stage.relu));
    output.next_quant = *context.relu;
  }
  convolve(context, input, output, weights, stage, param, qopt_multiply);
  return {};
}

}  // namespace kelo
