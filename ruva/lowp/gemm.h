// Products of matrices of codes. gemmlowp, which computes them, is known to gemm.cpp alone.
#pragma once

#include <cstdint>

#include "ruva/requantise.h"
#include "ruva/vtensor.h"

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

// With the weights of a channel lying together, and a sum to begin with for each channel.
void multiply(const CodeProduct& product, tensor_format format, const int32_t* bias, const FixedPointScale& scale,
              int32_t zero_point);

// With the weights of all channels for one value lying together.
void multiply(const CodeProduct& product, tensor_format format, const OffsetScale& scale);

}  // namespace kelo
