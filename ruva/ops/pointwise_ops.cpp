// Layers that look at one code at a time. A code is a byte, so that each of them is a table.
#include <algorithm>
#include <vector>

#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr int kPart = 1 << 12;  // codes that aren't worth another thread

// Replaces all codes by what the map says.
Status mapCodes(const OpsContext& context, _vtensor_& input, _vtensor_& output, const CodeMap& map) {
  // A code's result doesn't depend on its place, so the input's own format will do for both.
  // Shapes have to be equal, which the callers check.
  const uint8_t* const in = input.u8(input.format());
  uint8_t* const out = output.new_u8(input.format());
  parallelRows(context.threads, static_cast<int>(input.count()), kPart,
               [&](int first, int end) { replaceCodes(map, in + first, end - first, out + first); });
  return {};
}

// Replaces those of each channel by what `planOf(channel, plan)` plans for them.
template <class Plan, class PlanOf>
Status mapChannels(const OpsContext& context, _vtensor_& input, _vtensor_& output, PlanOf&& planOf) {
  // Planning needs equal shapes, as one row size and one channel count serve both tensors below.
  if (!sameShape(output, input)) return Cause::kInvalid;
  std::pmr::vector<CodeMap> maps(context.memory);
  // All tables are made before the output is touched, so that a plan that fails leaves no
  // half-written result.
  for (int channel = 0; channel < input.c; ++channel) {
    Plan plan;
    KELO_RETURN_IF_ERROR(planOf(channel, plan));
    maps.push_back(codeMapOf(plan));
  }
  const bool planes = context.format == FMT_NCHW;
  // A row is what can be handled in one go: a channel's whole plane in FMT_NCHW, else one pixel
  // with all its channels.
  const int rows = input.n * (planes ? input.c : input.h * input.w);
  const int64_t rowCodes = planes ? int64_t{input.h} * input.w : input.c;
  const uint8_t* const in = input.u8(context.format);
  uint8_t* const out = output.new_u8(context.format);
  // Planes are shared out singly, pixels in parts of about kPart codes: with 64 channels that is
  // 4096 / 64 + 1 = 65 pixels. The inner maximum keeps a tensor without channels from dividing by
  // zero.
  parallelRows(context.threads, rows, planes ? 1 : kPart / std::max(input.c, 1) + 1, [&](int first, int end) {
    for (int64_t row = first; row < end; ++row) {
      const uint8_t* const codes = in + row * rowCodes;
      uint8_t* const result = out + row * rowCodes;
      // Planes of all images follow each other, so the remainder is the channel: with 3 channels,
      // row 4 is channel 1 of image 1.
      if (planes)
        replaceCodes(maps[static_cast<size_t>(row % input.c)], codes, rowCodes, result);
      else
        for (size_t channel = 0; channel < maps.size(); ++channel) result[channel] = maps[channel][codes[channel]];
    }
  });
  return {};
}

// One slope above the zero point and another one below it.
struct SlopedCodes {
  // Splits a code at the zero point without a branch. With zero 10, code 14 gives 14 * above + 10
  // * below and code 6 gives 10 * above + 6 * below. The addend holds -10 of both, which leaves 4
  // * above and -4 * below.
  SumScale plan;
  int zero = 0;
  // Unsigned, because the offset and the lower slope may be negative: their units wrap around, and
  // the sums come out right modulo 2^32.
  uint32_t above = 0, below = 0, addend = 0;

  uint8_t operator()(int code) const {
    return plan(addend + above * static_cast<uint32_t>(std::max(code, zero)) +
                below * static_cast<uint32_t>(std::min(code, zero)));
  }
};

// Prepares SlopedCodes for values that keep their scale above the zero point and are multiplied by
// `slope` below it. The offset takes off the zero point once for each side and adds the output's
// zero point and half a step for rounding.
Status slopedCodesOf(const quant_param& from, const quant_param& to, float slope, SlopedCodes& codes) {
  const auto zero = static_cast<float>(from.zero_point);
  const float below = slope * from.scale;
  const float offset =
      (from.scale * -zero - from.scale * (slope * zero)) + to.scale * (static_cast<float>(to.zero_point) + 0.5f);
  // The sum for code 0, where only the upper term still has the zero point in it. Together with
  // the sum for code 256, just past the last one, it tells the plan how large sums get.
  const float blackest = offset + from.scale * zero;
  KELO_RETURN_IF_ERROR(
      ruva_requant_params_multi((from.scale * 256 + below * zero) + offset, std::abs(blackest), to.scale, codes.plan));
  codes.zero = from.zero_point;
  // Units depend on the plan's precision, so they can be asked for only once the plan has been
  // made.
  codes.above = codes.plan.units(from.scale);
  codes.below = codes.plan.units(below);
  codes.addend = codes.plan.units(offset);
  return {};
}

}  // namespace

// Computes (value - mean) * scale for each channel. With an input scale of 1, zero point 0, mean
// 100 and scale 0.5, code 120 becomes 10, which is 40 steps of an output scale of 0.25.
Status common_ops_data(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale,
                       bool inDoubles) {
  if (mean.count() < input.c) return Cause::kInvalid;
  const quant_param from = input.quant, to = output.next_quant;
  const float* const means = mean.f32(FMT_NCHW);
  const float half = to.scale * 0.5f, zero = to.scale * static_cast<float>(to.zero_point);
  const auto inputZeroPoint = static_cast<float>(from.zero_point);
  // Rounding is part of the result, so the order of these products is too.
  const float inputZero =
      context.format == FMT_NCHW ? from.scale * scale * inputZeroPoint : from.scale * inputZeroPoint * scale;
  return mapChannels<CodeScale>(context, input, output, [&](int channel, CodeScale& plan) {
    const float shift = means[channel] * scale;
    // The sum runs from left to right, so one double in front makes all of its steps doubles.
    // Otherwise it is rounded to float at each step and only then widened.
    const double offset = inDoubles ? double{half} + zero - shift - inputZero : half + zero - shift - inputZero;
    return ruva_requant_params(from.scale * scale, to.scale, offset, plan);
  });
}

Status common_ops_relu(const OpsContext& context, _vtensor_& input, _vtensor_& output, bool always) {
  if (!sameShape(output, input)) return Cause::kInvalid;
  // Copies, taken before the output gets new codes, since both names may mean the same tensor.
  const quant_param from = input.quant, to = output.next_quant;
  // Networks are made for this: scales count only where the zero points differ.
  const bool rescales = from.zero_point != to.zero_point && (always || from.zero_point != 0);
  // No code lies below a zero point of 0, so clamping in place would change nothing.
  if (!rescales && from.zero_point == 0 && &input == &output) {  // as where a convolution has taken it over
    input.u8(input.format());
    return {};
  }
  CodeScale plan = {1};
  if (rescales) KELO_RETURN_IF_ERROR(ruva_requant_params(from, to, plan));
  // Clamps before rescaling, as the input's zero point stands for 0: with zero point 10, codes 0
  // to 10 all become what 10 becomes.
  return mapCodes(context, input, output, codeMapOf([&](int code) { return plan(std::max(code, from.zero_point)); }));
}

// Passes the codes on unchanged together with their scale; no exponentials are computed.
Status common_ops_softmax(const OpsContext& context, _vtensor_& input, _vtensor_& output) {
  output.next_quant = input.quant;
  return common_ops_copy(context, input, output);
}

Status common_ops_prelu(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& slopes) {
  // One slope is read for each channel; spare ones are ignored.
  if (slopes.count() < input.c) return Cause::kInvalid;
  const float* const slope = slopes.f32(FMT_NCHW);
  return mapChannels<SlopedCodes>(context, input, output, [&](int channel, SlopedCodes& codes) {
    return slopedCodesOf(input.quant, output.next_quant, slope[channel], codes);
  });
}

// One slope for the whole tensor needs one table, so this goes without the tables per channel that
// common_ops_prelu makes.
Status common_ops_leakyrelu(const OpsContext& context, _vtensor_& input, _vtensor_& output, float slope) {
  if (!sameShape(output, input)) return Cause::kInvalid;
  SlopedCodes codes;
  KELO_RETURN_IF_ERROR(slopedCodesOf(input.quant, output.next_quant, slope, codes));
  return mapCodes(context, input, output, codeMapOf(codes));
}

// Computes value * factor + bias for each channel, where a missing bias counts as 0.
Status common_ops_scale(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& scales,
                        _vtensor_* bias) {
  if (scales.count() < input.c || (bias && bias->count() < input.c)) return Cause::kInvalid;
  const quant_param from = input.quant, to = output.next_quant;
  const float* const factors = scales.f32(FMT_NCHW);
  const float* const added = bias ? bias->f32(FMT_NCHW) : nullptr;
  return mapChannels<CodeScale>(context, input, output, [&](int channel, CodeScale& plan) {
    const float factor = factors[channel] * from.scale;
    // With factor 2, input scale 0.5, zero point 10, bias 1, output scale 0.25 and output zero
    // point 0 this is 1 - 10 + 0.125 = -8.875. Code 14 gives 5.125, or 20.5 steps, and the
    // fraction is dropped: (14 - 10) * 1 + 1 = 5 is indeed 20 steps.
    const float offset = ((added ? added[channel] : 0) - factor * static_cast<float>(from.zero_point)) +
                         to.scale * (static_cast<float>(to.zero_point) + 0.5f);
    return ruva_requant_params(factor, to.scale, offset, plan);
  });
}

// Computes (value - offset) / divisor for each channel.
Status common_ops_channel_affine(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& offsets,
                                 _vtensor_& divisors) {
  if (offsets.count() < input.c || divisors.count() < input.c) return Cause::kInvalid;
  const quant_param from = input.quant, to = output.next_quant;
  const float* const offset = offsets.f32(FMT_NCHW);
  const float* const divisor = divisors.f32(FMT_NCHW);
  return mapChannels<CodeScale>(context, input, output, [&](int channel, CodeScale& plan) {
    // Instead of dividing the value, the output's step is multiplied by the divisor: with divisor
    // 4 and scale 0.5 an output code covers 2 units of the value. The rounding half and the zero
    // point below have to be scaled in the same way.
    const float unit = divisor[channel] * to.scale;
    const float rest = ((from.scale * -static_cast<float>(from.zero_point) - offset[channel]) + unit * 0.5f) +
                       to.scale * (divisor[channel] * static_cast<float>(to.zero_point));
    return ruva_requant_params(from.scale, unit, rest, plan);
  });
}

// Computes scale * value + shift, and so refuses powers other than 1. The shape is checked first,
// before the power is.
Status common_ops_power(const OpsContext& context, _vtensor_& input, _vtensor_& output, const power_param& param) {
  if (!sameShape(output, input)) return Cause::kInvalid;
  if (param.power != 1) {
    RUVA_LOG("power = %d, not 1", saturate<int>(param.power));
    return Cause::kUnsupported;
  }
  const quant_param from = input.quant, to = output.next_quant;
  const float scale = param.scale * from.scale;
  // Gathers all that doesn't depend on the code: the shift less the input's zero point, the
  // output's zero point, and half a step for rounding.
  const float offset = (to.scale * 0.5f + (param.shift - scale * static_cast<float>(from.zero_point))) +
                       to.scale * static_cast<float>(to.zero_point);
  CodeScale plan;
  KELO_RETURN_IF_ERROR(ruva_requant_params(scale, to.scale, offset, plan));
  return mapCodes(context, input, output, codeMapOf(plan));
}

Status common_ops_lut(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& table) {
  CodeMap map;
  // A table with more entries than the map is accepted and its first ones count; a shorter one
  // would be read past its end.
  if (!sameShape(output, input) || table.count() < static_cast<int64_t>(map.size())) return Cause::kInvalid;
  // Entries are output codes already, so neither tensor's scale comes into it.
  std::copy_n(table.u8(table.format()), map.size(), map.data());
  return mapCodes(context, input, output, map);
}

}  // namespace kelo
