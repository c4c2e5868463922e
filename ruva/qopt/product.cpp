/*
 * Multiplies rows of codes by the weights of each channel and turns the sums into output codes.
 * Pixels are handled in bands: a band's values are widened once, then each group of channels has
 * its weights widened and multiplied with all pixels of the band. Only when the sums of all
 * channels are there does writeCodes finish the band. The steps rely on the same padded sizes,
 * with depth a multiple of kStep and channels one of kChannels.
 */
#include "ruva/qopt/product.h"

#include <algorithm>
#include <vector>

namespace kelo {
namespace {

constexpr int kPixels = 3, kChannels = 4;  // whose sums stay in registers
constexpr int kStep = 16;                  // of the compiler's vectors
constexpr int kBandValues = 1 << 15;       // stay in the cache while all weights pass by

// For a positive step: 35 rounded up to a step of 16 is 50 / 16 * 16 = 48.
constexpr int roundedUp(int count, int step) { return (count + step - 1) / step * step; }

// Rows of codes without their zero point. Each takes whole vectors, whose rest stays 0.
void widen(const uint8_t* codes, int stride, int rows, int count, int zero, int depth, int16_t* values) {
  // Only the first `count` places of each row are written, so the padding keeps the zeros that the
  // vectors were created with and adds nothing to a sum.
  for (int row = 0; row < rows; ++row, codes += stride, values += depth)
    for (int i = 0; i < count; ++i) values[i] = static_cast<int16_t>(codes[i] - zero);
}

// Kept out of line: inside of other loops the compiler runs out of registers.
template <int kPixels, int kChannels>
[[gnu::noinline]] void multiplyBlock(const int16_t* values, const int16_t* weights, int64_t depth, const int32_t* bias,
                                     int32_t* sums, int64_t sumStride) {
  int32_t block[kPixels][kChannels] = {};
  const int64_t wholeSteps = depth / kStep * kStep;  // all of it, which the compiler can't know
  for (int64_t i = 0; i < wholeSteps; ++i)
    for (int pixel = 0; pixel < kPixels; ++pixel)
      for (int channel = 0; channel < kChannels; ++channel)
        block[pixel][channel] += values[pixel * depth + i] * weights[channel * depth + i];
  for (int pixel = 0; pixel < kPixels; ++pixel)
    for (int channel = 0; channel < kChannels; ++channel)
      sums[pixel * sumStride + channel] = block[pixel][channel] + bias[channel];
}

}  // namespace

void qopt_multiply(const OpsContext& context, const CodeProduct& product, const OutputStage& stage) {
  const int depth = roundedUp(product.depth, kStep), channels = roundedUp(product.channels, kChannels);
  // At a depth of 64 this gives 32768 / 64 / 3 * 3 = 510 pixels, and never fewer than 3 unless the
  // product itself has fewer. Whole multiples of kPixels leave single pixels to the last band
  // only.
  const int bandPixels = std::min(std::max(kBandValues / depth / kPixels, 1) * kPixels, product.pixels);
  std::pmr::vector<int16_t> values(static_cast<size_t>(bandPixels) * static_cast<size_t>(depth), context.memory);
  std::pmr::vector<int16_t> weights(static_cast<size_t>(kChannels) * static_cast<size_t>(depth), context.memory);
  std::pmr::vector<int32_t> sums(static_cast<size_t>(bandPixels) * static_cast<size_t>(channels), context.memory);
  std::pmr::vector<int32_t> bias(stage.bias, context.memory);
  // The added places are 0, so that multiplyBlock can read kChannels of them for the last group
  // too.
  bias.resize(static_cast<size_t>(channels));

  for (int first = 0; first < product.pixels; first += bandPixels) {
    const int pixels = std::min(bandPixels, product.pixels - first);
    widen(product.values + int64_t{first} * product.valueStride, product.valueStride, pixels, product.depth,
          product.valueZero, depth, values.data());
    for (int channel = 0; channel < product.channels; channel += kChannels) {
      // A short last group leaves the other rows as they were. Their sums go to the columns that
      // only round up the number of channels.
      widen(product.weights + int64_t{channel} * product.depth, product.depth,
            std::min(kChannels, product.channels - channel), product.depth, product.weightZero, depth, weights.data());
      for (int pixel = 0; pixel < pixels;) {
        // Pixels that don't fill a block go one at a time: 8 are done as 3, 3, 1 and 1.
        const bool whole = pixel + kPixels <= pixels;
        const auto multiply = whole ? multiplyBlock<kPixels, kChannels> : multiplyBlock<1, kChannels>;
        multiply(values.data() + int64_t{pixel} * depth, weights.data(), depth, bias.data() + channel,
                 sums.data() + int64_t{pixel} * channels + channel, channels);
        pixel += whole ? kPixels : 1;
      }
    }
    uint8_t* const result = product.result + int64_t{first} * product.resultStride;
    // Here sums and result have the same row length, so the band can be written as one run.
    // Otherwise each row is written by itself, without the columns added by rounding up.
    if (channels == product.resultStride) {
      writeCodes(stage, sums.data(), int64_t{pixels} * channels, result);
    } else {
      for (int64_t pixel = 0; pixel < pixels; ++pixel)
        writeCodes(stage, sums.data() + pixel * channels, product.channels, result + pixel * product.resultStride);
    }
  }
}

}  // namespace kelo
