#include "ruva/ops/depthwise.h"

#include <algorithm>
#include <vector>

#include "ruva/ops/padded_images.h"

namespace kelo {
namespace {

// Adds what one tap of the kernel sees at a pixel, where each input channel serves `multiplier` output channels.
void addTap(const uint8_t* pixel, int zero, const int16_t* weights, int channels, int multiplier, int32_t* sums) {
  if (multiplier == 1) {
    for (int channel = 0; channel < channels; ++channel) sums[channel] += (pixel[channel] - zero) * weights[channel];
    return;
  }
  for (int channel = 0; channel < channels; ++channel, weights += multiplier, sums += multiplier)
    for (int i = 0; i < multiplier; ++i) sums[i] += (pixel[channel] - zero) * weights[i];
}

}  // namespace

void depthwise_u8(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  const OutputStage& stage, const conv_param& param, int tiesUp) {
  const int zero = input.quant.zero_point;
  const PaddedImages images({FMT_NHWC, context.threads, context.memory}, input, param);
  const uint8_t* const codes = weights.u8(FMT_CHWN);
  std::vector<int16_t> taps(static_cast<size_t>(weights.count()));
  std::transform(codes, codes + taps.size(), taps.begin(),
                 [&](uint8_t code) { return static_cast<int16_t>(code - weights.quant.zero_point); });
  OutputStage up = stage;
  up.scale.tiesUp = true;
  uint8_t* const out = output.new_u8(FMT_NHWC);

  parallelRows(context.threads, output.n * output.h, 1, [&](int first, int end) {
    std::vector<int32_t> sums(static_cast<size_t>(output.c));
    uint8_t* pixel = out + int64_t{first} * output.w * output.c;
    for (int row = first; row < end; ++row) {
      const int image = row / output.h, y = row % output.h * param.stride_h;
      for (int x = 0; x < output.w; ++x, pixel += output.c) {
        std::copy_n(stage.bias.data(), output.c, sums.data());
        const int16_t* tap = taps.data();
        for (int ky = 0; ky < param.kernel_h; ++ky)
          for (int kx = 0; kx < param.kernel_w; ++kx, tap += output.c)
            addTap(images.at(image, 0, y + ky * param.dilation_h, x * param.stride_w + kx * param.dilation_w), zero,
                   tap, input.c, output.c / input.c, sums.data());
        writeCodes(up, sums.data(), tiesUp, pixel);
        writeCodes(stage, sums.data() + tiesUp, output.c - tiesUp, pixel + tiesUp);
      }
    }
  });
}

}  // namespace kelo
