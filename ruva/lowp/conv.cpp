#include <algorithm>
#include <vector>

#include "ruva/ops/columns.h"
#include "ruva/ops/depthwise.h"
#include "ruva/lowp/gemm.h"
#include "ruva/lowp/lowp_ops.h"

namespace kelo {
namespace {

constexpr int kBandBytes = 1 << 18;  // of columns at a time, so that they stay in the cache

int outputSize(int size, int padding, int kernel, int dilation, int stride) {
  return (size + padding - (kernel - 1) * dilation - 1) / stride + 1;
}

bool fits(const _vtensor_& input, const _vtensor_& output, const _vtensor_& weights, const _vtensor_* bias,
          const conv_param& p) {
  return (!bias || bias->count() == output.c) && weights.n == output.c && weights.c == input.c / p.group &&
         output.c % p.group == 0 && weights.h == p.kernel_h && weights.w == p.kernel_w && output.n == input.n &&
         output.h == outputSize(input.h, p.pad_top + p.pad_bottom, p.kernel_h, p.dilation_h, p.stride_h) &&
         output.w == outputSize(input.w, p.pad_left + p.pad_right, p.kernel_w, p.dilation_w, p.stride_w);
}

// A product of matrices for each band of an image's rows.
void convolve(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights, const int32_t* bias,
              const FixedPointScale& scale, const conv_param& param) {
  const bool nchw = context.format == FMT_NCHW;
  const PaddedImages images(input, context.format, param);
  CodeProduct layer = {output.c, weights.c * weights.h * weights.w};
  layer.weights = weights.u8(context.format);
  layer.weightZero = weights.quant.zero_point;
  layer.valueZero = input.quant.zero_point;
  layer.resultStride = nchw ? output.h * output.w : output.c;
  uint8_t* const out = output.new_u8(context.format);

  const bool pointwise = param.kernel_h == 1 && param.kernel_w == 1 && param.stride_h == 1 && param.stride_w == 1;
  const int bandRows = std::max(kBandBytes / std::max(layer.depth * output.w, 1), 1);
  const int bands = (output.h + bandRows - 1) / bandRows;
  parallelFor(context.threads, output.n * bands, [&](int item) {
    const int64_t image = item / bands;
    const int first = item % bands * bandRows;
    const PixelRows rows = {first, std::min(first + bandRows, output.h), output.w};
    CodeProduct band = layer;
    band.pixels = rows.pixels();
    band.result = out + image * output.c * output.h * output.w + int64_t{first} * output.w * (nchw ? 1 : output.c);
    std::vector<uint8_t> columns;
    if (pointwise) {  // the input is such a matrix
      band.values = images.at(image, 0, first, 0);
      band.valueStride = nchw ? images.height * images.width : input.c;
    } else {
      columns.resize(static_cast<size_t>(band.depth) * static_cast<size_t>(band.pixels));
      (nchw ? ruva_im2col_nchw : ruva_im2col_nhwc)(images, image, param, rows, columns.data());
      band.values = columns.data();
      band.valueStride = nchw ? band.pixels : band.depth;
    }
    multiply(band, context.format, bias, scale, output.next_quant.zero_point);
  });
}

}  // namespace

Status lowp_ops_conv(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                     _vtensor_* bias, const conv_param& param) {
  const bool depthwise = param.group > 1 && param.group == input.c;
  if (param.group != 1 && !depthwise) return Cause::kUnsupported;
  if (!fits(input, output, weights, bias, param)) return Cause::kInvalid;
  FixedPointScale scale;
  KELO_RETURN_IF_ERROR(gemm_quantize_multiplier_smaller_than_one(
      weights.quant.scale * input.quant.scale / output.next_quant.scale, scale));
  const std::vector<int32_t> zeros(bias ? 0 : static_cast<size_t>(output.c));
  const int32_t* const biases = bias ? bias->s32(FMT_NCHW) : zeros.data();
  if (depthwise)
    depthwise_u8(context.threads, input, output, weights, biases, scale, param);
  else
    convolve(context, input, output, weights, biases, scale, param);
  return {};
}

}  // namespace kelo
