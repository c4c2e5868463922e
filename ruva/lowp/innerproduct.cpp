// Inner products and transposed convolutions. Both give codes first, to which the bias, which is codes too, is added.
#include <algorithm>
#include <vector>

#include "ruva/lowp/gemm.h"
#include "ruva/lowp/lowp_ops.h"
#include "ruva/ops/channel_runs.h"
#include "ruva/ops/columns.h"

namespace kelo {
namespace {

// One step of a weight times one step of the input, measured in steps of the output, is the factor
// that turns a sum into codes.
Status scaleOf(const _vtensor_& input, const _vtensor_& output, const _vtensor_& weights, OffsetScale& scale) {
  return offsetScaleOf(input.quant.scale * weights.quant.scale / output.next_quant.scale,
                       saturateU8(output.next_quant.zero_point), scale);
}

// Expects the bias in the output's own scale and zero point. With a zero point of 100, a bias code
// of 110 adds 10, so 250 ends at 255. A null bias leaves the codes alone.
void addBias(tensor_format format, const _vtensor_& output, _vtensor_* bias, uint8_t* codes) {
  if (!bias) return;
  const uint8_t* const biases = bias->u8(FMT_NCHW);
  forEachChannelRun(output, format, [&](int channel, int64_t first, int64_t count) {
    const int added = biases[channel] - output.next_quant.zero_point;
    for (int64_t i = first; i < first + count; ++i) codes[i] = saturateU8(codes[i] + added);
  });
}

// The product for one image, whose weights are used once: gemmlowp would take longer to bring them into its own order.
void multiplyOnce(const OpsContext& context, const CodeProduct& product, const OffsetScale& scale) {
  std::pmr::vector<int32_t> sums(static_cast<size_t>(product.channels), context.memory);
  const uint8_t* weights = product.weights;
  // Walks the input and not the channels, because the weights of all channels for one value lie
  // together. The pointer moves on in the loop header, so it stays in step when a value is skipped
  // below.
  for (int i = 0; i < product.depth; ++i, weights += product.channels) {
    const int value = product.values[i] - product.valueZero;
    // A code equal to the zero point stands for 0 and adds nothing to any channel.
    if (value == 0) continue;
    for (int channel = 0; channel < product.channels; ++channel)
      sums[static_cast<size_t>(channel)] += value * (weights[channel] - product.weightZero);
  }
  std::transform(sums.begin(), sums.end(), product.result, [&](int32_t sum) { return saturateU8(scale(sum)); });
}

}  // namespace

Status lowp_ops_innerproduct(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                             _vtensor_* bias) {
  const int depth = input.c * input.h * input.w;
  // There must be one weight for each pair of input element and output, and one bias code for each
  // output. The products are taken in 64 bits.
  if (weights.count() != int64_t{depth} * output.c || output.count() != int64_t{input.n} * output.c ||
      (bias && bias->count() != output.c))
    return Cause::kInvalid;
  OffsetScale scale;
  KELO_RETURN_IF_ERROR(scaleOf(input, output, weights, scale));
  // The images take the place of pixels: each is one column of `depth` values that gives output.c
  // codes.
  CodeProduct product = {output.c, depth, input.n};
  product.weights = weights.u8(context.format);
  product.weightZero = weights.quant.zero_point;
  product.values = input.u8(context.format);
  product.valueZero = input.quant.zero_point;
  product.valueStride = depth;
  product.result = output.new_u8(context.format);
  product.resultStride = output.c;
  if (input.n == 1)
    multiplyOnce(context, product, scale);
  else
    multiplyDepthMajor(product, FMT_NHWC, scale);  // what belongs to an image lies together in either order
  addBias(context.format, output, bias, product.result);
  return {};
}

// Lays the kernel, times the input, on the output around each input pixel.
Status lowp_ops_deconv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                       _vtensor_* bias, const conv_param& param) {
  // The weights are counted by input channel first, and their c is the number of outputs in one
  // group.
  if (weights.n != input.c || weights.c * param.group != output.c || input.c % param.group != 0 ||
      weights.h != param.kernel_h || weights.w != param.kernel_w || output.n != input.n ||
      (bias && bias->count() != output.c))
    return Cause::kInvalid;
  OffsetScale scale;
  KELO_RETURN_IF_ERROR(scaleOf(input, output, weights, scale));
  const tensor_format format = context.format;
  const bool nchw = format == FMT_NCHW;
  const uint8_t* const in = input.u8(format);
  const uint8_t* const weightCodes = weights.u8(format);
  uint8_t* const out = output.new_u8(format);
  const int zero = output.next_quant.zero_point, pixels = input.h * input.w, outPixels = output.h * output.w;
  // Has to come before the parallel loop, whose items lay their kernels on this output.
  std::fill_n(out, output.count(), saturateU8(zero));

  // An item is one group of one image: with 3 groups, item 4 is group 1 of image 1. Items write to
  // different channels or images, so they need no lock.
  parallelFor(context.threads, input.n * param.group, [&](int item) {
    const int64_t image = item / param.group, group = item % param.group;
    // A product gives a whole kernel of codes for each input pixel. With 6 inputs, 4 outputs, 2
    // groups and a 4x2 kernel that is 2 * 4 * 2 = 16 rows from a depth of 3.
    CodeProduct product = {weights.c * weights.h * weights.w, input.c / param.group, pixels};
    std::pmr::vector<uint8_t> columns(static_cast<size_t>(product.channels) * static_cast<size_t>(pixels),
                                      context.memory);
    product.weights = weightCodes + group * product.depth * product.channels;
    product.weightZero = weights.quant.zero_point;
    // The channels of a group are whole planes in NCHW but neighbours within a pixel in NHWC. For
    // group 1 with a depth of 3 and 15 pixels, the offset is 45 or 3.
    product.values = in + image * input.c * pixels + group * product.depth * (nchw ? pixels : 1);
    product.valueZero = input.quant.zero_point;
    product.valueStride = nchw ? pixels : input.c;
    product.result = columns.data();
    product.resultStride = nchw ? pixels : product.channels;
    multiplyDepthMajor(product, format, scale);
    uint8_t* const first = out + image * output.c * outPixels + group * weights.c * (nchw ? outPixels : 1);
    const OverlapImage overlap = {first, weights.c, output.h, output.w, zero, output.c};
    (nchw ? ruva_col2im_nchw : ruva_col2im_nhwc)(columns.data(), input.h, input.w, param, overlap);
  });
  // Must wait until all kernels are laid down, since it shifts finished codes, once for each
  // output.
  addBias(format, output, bias, out);
  return {};
}

}  // namespace kelo
