/*
 * Computes the last stage of a convolution: writeCodes scales each sum, adds the zero point,
 * applies the relu and cuts off at 0 and 255. fusedReluOf prepares that relu beforehand.
 */
#include "ruva/ops/code_product.h"

namespace kelo {

Status fusedReluOf(const quant_param& from, const quant_param& to, FusedRelu& relu) {
  relu = {.lowest = saturateU8(from.zero_point)};
  if (from.zero_point == to.zero_point) return {};
  CodeScale plan;
  KELO_RETURN_IF_ERROR(ruva_requant_params(from, to, plan));
  if (plan.multiplier <= 0) return Cause::kInvalid;
  constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
  // The largest code whose product and addend still fit into 32 bits: for a multiplier of 1000 and
  // no addend, 2147483. It must not fall below `lowest`, as std::clamp needs ordered bounds.
  relu.highest = saturate<int32_t>(std::max((kMost - plan.addend) / plan.multiplier, int64_t{relu.lowest}));
  relu.multiplier = plan.multiplier;
  relu.addend = static_cast<uint32_t>(plan.addend);
  relu.shift = plan.shift;
  return {};
}

void writeCodes(const OutputStage& stage, const int32_t* sums, int64_t count, uint8_t* codes) {
  // Copies: a byte that is written might be part of the originals otherwise, which rules out vectors.
  const FixedPointScale scale = stage.scale;
  const FusedRelu relu = stage.relu;
  const int zero = stage.zero_point;
  for (int64_t i = 0; i < count; ++i) codes[i] = saturateU8(relu(scale(sums[i]) + zero));
}

}  // namespace kelo
