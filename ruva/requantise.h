// How sums become codes, and codes those of another scale. Rounding is part of the result, so all of it is here.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "imagelib/base/saturate.h"
#include "imagelib/base/status.h"
#include "ruva/vtensor.h"

namespace kelo {

// A convolution's: times multiplier / 2^31, rounded, and then divided by 2^shift, with ties away from zero or up.
struct FixedPointScale {
  int32_t multiplier = 0;
  int32_t shift = 0;
  bool tiesUp = false;

  int32_t operator()(int32_t sum) const {
    // Low halves and masks only: these are steps that vectors have.
    const uint64_t product = static_cast<uint64_t>(int64_t{sum} * multiplier + (int64_t{1} << 30));
    const auto high = static_cast<int32_t>(product >> 31);
    const int32_t mask = static_cast<int32_t>((int64_t{1} << shift) - 1);
    const int32_t negative = (high >> 31) & (tiesUp ? 0 : 1);
    return (high >> shift) + ((high & mask) > (mask >> 1) + negative);
  }
};
// kInvalid unless 0 < multiplier < 1.
Status gemm_quantize_multiplier_smaller_than_one(float real_multiplier, FixedPointScale& scale);

// An inner product's: ((sum + offset) * multiplier + 2^(shift - 1)) >> shift, all in 32 bits. Sums outside of
// [lowest, highest] would leave them, and give the same code as those bounds.
struct OffsetScale {
  int32_t offset = 0;
  int32_t multiplier = 0;
  int32_t shift = 0;
  int32_t lowest = 0, highest = 0;

  int32_t operator()(int32_t sum) const {
    return ((std::clamp(sum, lowest, highest) + offset) * multiplier + (1 << (shift - 1))) >> shift;
  }
};
// kInvalid for a negative multiplier. One that is too small to have an effect gives the zero point.
Status offsetScaleOf(float real_multiplier, uint8_t zero_point, OffsetScale& scale);

// From codes to codes: (code * multiplier + addend) >> shift.
struct CodeScale {
  int32_t multiplier = 0;
  int64_t addend = 0;
  int32_t shift = 0;

  uint8_t operator()(int64_t code) const { return saturate<uint8_t>((code * multiplier + addend) >> shift); }
};
// For code * scale / divisor + offset / divisor. kInvalid for a divisor that is too small beside them.
Status ruva_requant_params(float scale, float divisor, double offset, CodeScale& plan);
// For the same values in another quantisation.
Status ruva_requant_params(const quant_param& from, const quant_param& to, CodeScale& plan);

// For sums of several codes times real factors. The factors become whole numbers of one unit, in which all sums that
// codes can give have room: (sum of units * code + units of the rest) >> shift.
struct SumScale {
  float unit = 0;    // a power of 2
  float factor = 0;  // brings the output's scale to 2^shift
  int32_t shift = 0;

  // Wraps round when it is part of a sum, which itself has room.
  uint32_t units(float value) const {
    return static_cast<uint32_t>(saturate<int64_t>(std::round(value * unit * factor)));
  }
  uint8_t operator()(uint32_t sum) const { return saturateU8(static_cast<int32_t>(sum) >> shift); }
};
// `estimate` is what networks expect the unit to be chosen by, `largest` the largest magnitude that a sum can reach.
// kInvalid for a scale that is too small beside them.
Status ruva_requant_params_multi(float estimate, float largest, float scale, SumScale& plan);

// What becomes of each code.
using CodeMap = std::array<uint8_t, 256>;

template <class Function>
CodeMap codeMapOf(Function&& function) {
  CodeMap map;
  for (int code = 0; code < 256; ++code) map[static_cast<size_t>(code)] = function(code);
  return map;
}

inline void replaceCodes(const CodeMap& map, const uint8_t* codes, int64_t count, uint8_t* out) {
  for (int64_t i = 0; i < count; ++i) out[i] = map[codes[i]];
}

}  // namespace kelo
