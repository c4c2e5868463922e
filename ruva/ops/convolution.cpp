/*
 * Turns a quantised convolution into products of matrices of codes. outputStageOf has to accept
 * the layer first, since it checks the shapes and fills the stage that convolve passes on
 * unchecked. convolve pads the input, cuts the output's rows into bands, lays out what the kernel
 * sees for each band and hands that to `multiply`. Threads share the padded input and the weights,
 * but gather columns in buffers of their own and write separate rows.
 */
#include "ruva/ops/convolution.h"

#include <algorithm>
#include <vector>

#include "ruva/ops/columns.h"

namespace kelo {
namespace {

constexpr int kBandBytes = 1 << 17;  // of columns at a time, so that they stay in the cache

// A dilated kernel spans (kernel - 1) * dilation + 1 pixels. With size 224, padding 2, kernel 3,
// dilation 1 and stride 2 that is (224 + 2 - 2 - 1) / 2 + 1 = 112.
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

}  // namespace

Status outputStageOf(_vtensor_& input, _vtensor_& output, _vtensor_& weights, _vtensor_* bias, const conv_param& param,
                     OutputStage& stage) {
  if (param.group != 1 && !isDepthwise(input, param)) return Cause::kUnsupported;
  if (!fits(input, output, weights, bias, param)) return Cause::kInvalid;
  // Without a bias the stage still gets a zero for each output channel, as the depthwise kernel
  // counts its channels by these entries.
  stage.bias.assign(static_cast<size_t>(output.c), 0);
  if (bias) std::copy_n(bias->s32(FMT_NCHW), output.c, stage.bias.data());
  stage.zero_point = output.next_quant.zero_point;
  return gemm_quantize_multiplier_smaller_than_one(weights.quant.scale * input.quant.scale / output.next_quant.scale,
                                                   stage.scale);
}

void convolve(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
              const OutputStage& stage, const conv_param& param,
              void (*multiply)(const OpsContext& context, const CodeProduct& band, const OutputStage& stage)) {
  const bool nchw = context.format == FMT_NCHW;
  const PaddedImages images(context, input, param);
  CodeProduct layer = {output.c, weights.c * weights.h * weights.w};
  layer.weights = weights.u8(context.format);
  layer.weightZero = weights.quant.zero_point;
  layer.valueZero = input.quant.zero_point;
  // From one channel's plane to the next in FMT_NCHW, from one pixel to the next otherwise.
  layer.resultStride = nchw ? output.h * output.w : output.c;
  uint8_t* const out = output.new_u8(context.format);

  const bool pointwise = param.kernel_h == 1 && param.kernel_w == 1 && param.stride_h == 1 && param.stride_w == 1;
  // A row of columns takes depth * width bytes. With depth 27 and width 112 that is 3024, so a
  // band has 131072 / 3024 = 43 rows. Wider rows than kBandBytes still go one at a time.
  const int bandRows = std::max(kBandBytes / std::max(layer.depth * output.w, 1), 1);
  parallelRows(context.threads, output.n * output.h, 1, [&](int first, int end) {
    std::pmr::vector<uint8_t> columns(context.memory);
    while (first < end) {
      const int64_t image = first / output.h;
      const int y = first % output.h;
      // A band ends at its full size, at the image's last row or at the end of this thread's
      // share, whichever comes first. With 112 rows an image, a share of rows 100 to 149 gives 12
      // rows of image 0 and then goes on at row 0 of image 1.
      const PixelRows rows = {y, std::min({y + bandRows, output.h, y + end - first}), output.w};
      first += rows.end - rows.first;
      CodeProduct band = layer;
      band.pixels = rows.pixels();
      band.result = out + image * output.c * output.h * output.w + int64_t{y} * output.w * (nchw ? 1 : output.c);
      if (pointwise) {  // the input is such a matrix
        band.values = images.at(image, 0, y, 0);
        band.valueStride = nchw ? images.height * images.width : input.c;
      } else {
        columns.resize(static_cast<size_t>(band.depth) * static_cast<size_t>(band.pixels));
        (nchw ? ruva_im2col_nchw : ruva_im2col_nhwc)(images, image, param, rows, columns.data());
        band.values = columns.data();
        band.valueStride = nchw ? band.pixels : band.depth;
      }
      multiply(context, band, stage);
    }
  });
}

}  // namespace kelo
