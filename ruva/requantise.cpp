#include "ruva/requantise.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr int kMostShift = 21;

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
  if (scale.multiplier == 0) return Cause::kInvalid;
  const int64_t half = int64_t{1} << (scale.shift - 1);
  scale.lowest = saturate<int32_t>(-kMost / scale.multiplier - scale.offset);
  scale.highest = saturate<int32_t>((kMost - half) / scale.multiplier - scale.offset);
  return {};
}

Status ruva_requant_params(float scale, float divisor, double offset, CodeScale& plan) {
  // The finest unit, a power of 2, in which the largest result still has room.
  int exponent = 30;
  for (double largest = std::max(256.0 * scale + offset, std::abs(double{divisor})); largest > 0.5 && exponent > 0;
       largest /= 2)
    --exponent;
  const double unit = std::ldexp(1.0, exponent);
  const auto units = saturate<int32_t>(std::round(divisor * unit));
  if (units == 0) return Cause::kInvalid;
  const int bits = units > 1 ? std::bit_width(static_cast<uint32_t>(units - 1)) : 1;
  plan.shift = std::min(bits - 1, kMostShift);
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

}  // namespace kelo
