// Layers computed the obvious way, one code after the other, to judge the back ends by.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "ruva/ops_table.h"

namespace kelo::testing {

// Codes in FMT_NCHW.
struct SlowBlob {
  int n = 0, c = 0, h = 0, w = 0;
  quant_param quant = {};
  std::vector<uint8_t> codes = {};

  int count() const { return n * c * h * w; }
  int code(int image, int channel, int y, int x) const {
    return codes[static_cast<size_t>(((image * c + channel) * h + y) * w + x)];
  }
  // In units of the scale; 0 outside of the image.
  int64_t value(int image, int channel, int y, int x) const {
    const bool inside = y >= 0 && y < h && x >= 0 && x < w;
    return inside ? code(image, channel, y, x) - quant.zero_point : 0;
  }
};

inline uint8_t clamped(int64_t code) { return static_cast<uint8_t>(std::clamp<int64_t>(code, 0, 255)); }

// Calls body(image, channel, y, x) for each element.
template <class Body>
void forEachElement(const SlowBlob& blob, Body&& body) {
  for (int image = 0; image < blob.n; ++image)
    for (int channel = 0; channel < blob.c; ++channel)
      for (int y = 0; y < blob.h; ++y)
        for (int x = 0; x < blob.w; ++x) body(image, channel, y, x);
}

// The products of a convolution, summed up for each element of the output.
inline std::vector<int64_t> convolvedSums(const SlowBlob& input, const SlowBlob& weights, const conv_param& p,
                                          const SlowBlob& output) {
  std::vector<int64_t> sums;
  forEachElement(output, [&](int image, int channel, int y, int x) {
    const int firstInput = channel / (output.c / p.group) * weights.c;
    int64_t sum = 0;
    forEachElement({1, weights.c, weights.h, weights.w}, [&](int, int from, int ky, int kx) {
      sum += weights.value(channel, from, ky, kx) * input.value(image, firstInput + from,
                                                                y * p.stride_h - p.pad_top + ky * p.dilation_h,
                                                                x * p.stride_w - p.pad_left + kx * p.dilation_w);
    });
    sums.push_back(sum);
  });
  return sums;
}

// A convolution's code: times a multiplier below 1 with 31 bits, then divided by a power of 2, ties away from zero or
// up.
inline uint8_t convolutionCode(int64_t sum, float multiplier, int zero, bool tiesUp) {
  int shift = 0;
  for (; multiplier < 0.5f; multiplier *= 2) ++shift;
  const auto fixed = static_cast<int64_t>(double{multiplier} * 0x1p31);
  const int64_t high = (sum * fixed + (1 << 30)) >> 31;
  const double value = static_cast<double>(high) / std::exp2(shift);
  return clamped((tiesUp ? static_cast<int64_t>(std::floor(value + 0.5)) : std::llround(value)) + zero);
}

// An inner product's: times a multiplier with 20 bits, the zero point counted in before.
inline uint8_t productCode(int64_t sum, float multiplier, int zero) {
  const auto fixed = static_cast<int64_t>(multiplier * 0x1p20f);
  const int64_t offset = (int64_t{zero} << 20) / fixed;
  return clamped(((sum + offset) * fixed + (1 << 19)) >> 20);
}

// Puts the kernels of a transposed convolution, codes of (channel, kernel row, kernel column) at each input pixel, on
// its output. Where they overlap, sums are cut off at 0 and 255 each time: kernel by kernel in FMT_NHWC, and tap by tap
// over all of them in FMT_NCHW.
inline std::vector<uint8_t> overlapped(const SlowBlob& kernels, const conv_param& p, const SlowBlob& output,
                                       tensor_format format) {
  const int taps = p.kernel_h * p.kernel_w;
  std::vector<uint8_t> codes;
  forEachElement(output, [&](int image, int channel, int y, int x) {
    uint8_t code = clamped(output.quant.zero_point);
    for (int i = 0; i < taps; ++i) {
      const int tap = format == FMT_NCHW ? i : taps - 1 - i;  // later kernels meet a pixel with earlier taps
      const int row = y + p.pad_top - tap / p.kernel_w * p.dilation_h;
      const int column = x + p.pad_left - tap % p.kernel_w * p.dilation_w;
      if (row % p.stride_h == 0 && column % p.stride_w == 0)
        code = clamped(code + kernels.value(image, channel * taps + tap, row / p.stride_h, column / p.stride_w));
    }
    codes.push_back(code);
  });
  return codes;
}

inline std::vector<uint8_t> largestCodes(const SlowBlob& input, const pool_param& p, const SlowBlob& output) {
  std::vector<uint8_t> codes;
  forEachElement(output, [&](int image, int channel, int y, int x) {
    int largest = 0;
    for (int row = y * p.stride_h - p.pad_top, i = 0; i < p.kernel_h; ++i, ++row)
      for (int column = x * p.stride_w - p.pad_left, j = 0; j < p.kernel_w; ++j, ++column)
        if (row >= 0 && row < input.h && column >= 0 && column < input.w)
          largest = std::max(largest, input.code(image, channel, row, column));
    codes.push_back(clamped(largest));
  });
  return codes;
}

}  // namespace kelo::testing
