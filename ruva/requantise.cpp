#include "ruva/requantise.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr int kMostShift = 21;

// The finest unit, a power of 2, in which the largest result still has room.
int unitExponent(double largest) {
  int exponent = 30;
  for (; largest > 0.5 && exponent > 0; largest /= 2) --exponent;
  return exponent;
}

// Of the largest power of 2 that is below a number of units, or of 1.
int shiftBelow(int32_t units) { return units > 1 ? std::bit_width(static_cast<uint32_t>(units - 1)) - 1 : 0; }

}  // namespace

Status gemm_quantize_multiplier_smaller_than_one(float real_multiplier, FixedPointScale& scale) {
  if (!(real_multiplier > 0)) {
    RUVA_LOG("real_multiplier = %f, <= 0", static_cast<double>(real_multiplier));
    return Cause::kInvalid;
  }
  if (!(real_multiplier < 1)) {
    RUVA_LOG("real_multiplier = %f, >= 1", static_cast<double>(real_multiplier));
    return Cause::kInvalid;
  }
  int exponent = 0;
  const double half = std::frexp(double{real_multiplier}, &exponent);  // 0.5 or more, below 1
  scale = {static_cast<int32_t>(std::ldexp(half, 31)), -exponent};
  if (scale.shift > 31) scale = {};  // no sum reaches a code
  return {};
}

Status offsetScaleOf(float real_multiplier, uint8_t zero_point, OffsetScale& scale) {
  if (!(real_multiplier >= 0)) return Cause::kInvalid;
  constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
  scale = {};
  // The first shift that fills 28 bits gives the best multiplier that leaves room for every code.
  for (int shift = 12; shift <= 26; ++shift) {
    const auto multiplier = saturate<int32_t>(real_multiplier * static_cast<float>(1 << shift));
    if (multiplier <= 0) continue;
    scale = {saturate<int32_t>((int64_t{zero_point} << shift) / multiplier), multiplier, shift};
    const int64_t whitest = ((int64_t{zero_point} + 255) << shift) / multiplier * multiplier;
    if (whitest >> 28 & 1) break;
  }
  if (scale.multiplier == 0) {  // no sum reaches a code
    scale = {.offset = 2 * zero_point, .multiplier = 1, .shift = 1};
    return {};
  }
  const int64_t half = int64_t{1} << (scale.shift - 1);
  scale.lowest = saturate<int32_t>(-kMost / scale.multiplier - scale.offset);
  scale.highest = saturate<int32_t>((kMost - half) / scale.multiplier - scale.offset);
  return {};
}

Status ruva_requant_params(float scale, float divisor, double offset, CodeScale& plan) {
  if (divisor < 0) scale = -scale, divisor = -divisor, offset = -offset;
  const double unit = std::ldexp(1.0, unitExponent(std::max(256.0 * scale + offset, double{divisor})));
  const auto units = saturate<int32_t>(std::round(divisor * unit));
  if (units == 0) return Cause::kInvalid;
  plan.shift = std::min(shiftBelow(units), kMostShift);
  const double factor = std::ldexp(1.0, plan.shift) / units;
  plan.multiplier = saturate<int32_t>(std::round(scale * unit * factor));
  plan.addend = saturate<int64_t>(std::clamp(std::round(offset * unit * factor), -0x1p61, 0x1p61));
  return {};
}

Status ruva_requant_params(const quant_param& from, const quant_param& to, CodeScale& plan) {
  // Single precision in this order: other sums would round a few codes the other way.
  const float offset = (to.scale * 0.5f - from.scale * static_cast<float>(from.zero_point)) +
                       to.scale * static_cast<float>(to.zero_point);
  return ruva_requant_params(from.scale, to.scale, offset, plan);
}

Status ruva_requant_params_multi(float estimate, float largest, float scale, SumScale& plan) {
  plan.unit = std::ldexp(1.0f, unitExponent(std::max({estimate, scale, largest / 4})));
  const auto units = saturate<int32_t>(std::round(scale * plan.unit));
  if (units <= 0) return Cause::kInvalid;
  plan.shift = shiftBelow(units);
  plan.factor = std::ldexp(1.0f, plan.shift) / static_cast<float>(units);
  return {};
}

}  // namespace kelo
