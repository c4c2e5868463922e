/*
 * Convolves channels separately, in FMT_NHWC whatever the context's format is. Kernel prepares
 * once what all pixels share: the taps' offsets, weights less their zero point, and a bias that
 * makes up for the input's zero point. depthwise_u8 then lets threads go over the output's rows,
 * where sumUp adds up one pixel's channels and writeCodes turns the sums into codes. The threads
 * only read the kernel and the padded input; the sums are their own.
 */
#include "ruva/ops/depthwise.h"

#include <algorithm>
#include <vector>

#include "ruva/ops/padded_images.h"

namespace kelo {
namespace {

constexpr int kBlock = 16;  // channels whose sums stay in registers

struct Kernel {
  int channels, multiplier;           // of the output; each input channel serves `multiplier` of them
  std::pmr::vector<int64_t> offsets;  // from the pixel at its upper left corner to what each tap sees
  std::pmr::vector<int16_t> weights;  // for all channels of one tap after the other
  std::pmr::vector<int32_t> bias;

  // The filter is read with its channels innermost, so that one tap's weights for all channels
  // follow each other. The loop over `bias` sets how many codes a tap takes, so the stage needs
  // exactly filter.n entries.
  Kernel(const PaddedImages& images, const _vtensor_& input, _vtensor_& filter, const OutputStage& stage,
         const conv_param& param)
      : channels(filter.n),
        multiplier(filter.n / input.c),
        offsets(stage.bias.get_allocator()),
        weights(stage.bias.get_allocator()),
        bias(stage.bias, stage.bias.get_allocator()) {
    const uint8_t* codes = filter.u8(FMT_CHWN);
    for (int y = 0; y < param.kernel_h; ++y) {
      for (int x = 0; x < param.kernel_w; ++x) {
        // The distance is the same from any corner in any image. With a padded width of 10, 8
        // channels and no dilation, the tap at y 1, x 2 lies (10 + 2) * 8 = 96 codes on.
        offsets.push_back(images.at(0, 0, y * param.dilation_h, x * param.dilation_w) - images.at(0, 0, 0, 0));
        for (int32_t& sum : bias) {
          const int weight = *codes++ - filter.quant.zero_point;
          weights.push_back(static_cast<int16_t>(weight));
          // The sum of (code - zero) * weight equals the sum of code * weight less zero * the sum
          // of weights. Taking the latter off here spares a subtraction per code: weights 3 and -1
          // with zero point 10 lower the bias by 20.
          sum -= weight * input.quant.zero_point;
        }
      }
    }
  }

  // The sums of a pixel, whose upper left corner is given.
  void sumUp(const uint8_t* corner, int32_t* sums) const {
    // Blocks need output channel i to read input channel i, which holds only for a multiplier of
    // 1. Of 40 channels, 32 go in blocks and the last 8 singly.
    const int blocks = multiplier == 1 ? channels / kBlock * kBlock : 0;
    for (int channel = 0; channel < blocks; channel += kBlock)
      sumUpBlock(corner + channel, offsets.data(), static_cast<int>(offsets.size()), weights.data() + channel, channels,
                 bias.data() + channel, sums + channel);
    for (int channel = blocks; channel < channels; ++channel) {
      sums[channel] = bias[static_cast<size_t>(channel)];
      const int16_t* weight = weights.data() + channel;
      for (const int64_t offset : offsets) {
        // With a multiplier of 2, output channels 0 and 1 both read input channel 0.
        sums[channel] += corner[offset + channel / multiplier] * *weight;
        weight += channels;
      }
    }
  }

  static void sumUpBlock(const uint8_t* corner, const int64_t* offsets, int taps, const int16_t* weights, int channels,
                         const int32_t* bias, int32_t* sums) {
    int32_t block[kBlock];
    for (int i = 0; i < kBlock; ++i) block[i] = bias[i];
    for (int tap = 0; tap < taps; ++tap, weights += channels) {
      const uint8_t* const pixel = corner + offsets[tap];
      for (int i = 0; i < kBlock; ++i) block[i] += pixel[i] * weights[i];
    }
    for (int i = 0; i < kBlock; ++i) sums[i] = block[i];
  }
};

}  // namespace

void depthwise_u8(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& weights,
                  const OutputStage& stage, const conv_param& param, int tiesUp) {
  const PaddedImages images({FMT_NHWC, context.threads, context.memory}, input, param);
  const Kernel kernel(images, input, weights, stage, param);
  OutputStage up;  // without the bias, which the sums have
  up.scale = stage.scale;
  up.scale.tiesUp = true;
  up.zero_point = stage.zero_point;
  up.relu = stage.relu;
  uint8_t* const out = output.new_u8(FMT_NHWC);
  parallelRows(context.threads, output.n * output.h, 1, [&](int first, int end) {
    std::pmr::vector<int32_t> sums(static_cast<size_t>(output.c), context.memory);
    uint8_t* pixel = out + int64_t{first} * output.w * output.c;
    for (int row = first; row < end; ++row) {
      for (int x = 0; x < output.w; ++x, pixel += output.c) {
        // Rows count through all images, so the quotient is the image and the remainder the row in
        // it. The corner is in padded coordinates and needs no correction for the padding.
        kernel.sumUp(images.at(row / output.h, 0, row % output.h * param.stride_h, x * param.stride_w), sums.data());
        writeCodes(up, sums.data(), tiesUp, pixel);
        // Takes over where the call above stopped, so `tiesUp` may be from 0 to output.c.
        writeCodes(stage, sums.data() + tiesUp, output.c - tiesUp, pixel + tiesUp);
      }
    }
  });
}

}  // namespace kelo
