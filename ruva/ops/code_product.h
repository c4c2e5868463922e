// Products of matrices of codes, which is what convolutions and inner products are made of.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory_resource>
#include <vector>

#include "ruva/requantise.h"

namespace kelo {

// Each result is the sum of (weight - weightZero) * (value - valueZero) over `depth` values of one pixel.
struct CodeProduct {
  int channels = 0, depth = 0, pixels = 0;
  const uint8_t* weights = nullptr;
  int weightZero = 0;
  // FMT_NHWC: what belongs to a pixel lies together, and the next pixel a stride further. FMT_NCHW: the pixels lie
  // together, and the next channel a stride further.
  const uint8_t* values = nullptr;
  int valueZero = 0, valueStride = 0;
  uint8_t* result = nullptr;
  int resultStride = 0;
};

// A relu that a convolution takes over. It sees codes before they are cut off at 255.
struct FusedRelu {
  int32_t lowest = 0, highest = 255;  // codes outside of them give the same as these
  int32_t multiplier = 1;
  uint32_t addend = 0;
  int32_t shift = 0;

  int32_t operator()(int32_t code) const {
    const auto inside = static_cast<uint32_t>(std::clamp(code, lowest, highest));
    return static_cast<int32_t>(inside * static_cast<uint32_t>(multiplier) + addend) >> shift;
  }
};
// Like a relu of its own it looks at the scales only where the zero points differ.
Status fusedReluOf(const quant_param& from, const quant_param& to, FusedRelu& relu);

// What becomes of a convolution's sums.
struct OutputStage {
  std::pmr::vector<int32_t> bias;  // a sum to begin with for each channel
  FixedPointScale scale;
  int32_t zero_point = 0;
  FusedRelu relu;
};

// Of sums with the bias in them.
void writeCodes(const OutputStage& stage, const int32_t* sums, int64_t count, uint8_t* codes);

}  // namespace kelo
