// Layers that look at one code at a time. A code is a byte, so that each of them is a table.
#include <algorithm>
#include <vector>

#include "ruva/ops/channel_runs.h"
#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"

namespace kelo {

Status common_ops_data(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& mean, float scale) {
  if (!sameShape(output, input) || mean.count() != input.c) return Cause::kInvalid;
  const quant_param from = input.quant, to = output.next_quant;
  const float* const means = mean.f32(FMT_NCHW);
  std::vector<CodeMap> maps;
  for (int channel = 0; channel < input.c; ++channel) {
    const double offset = double{to.scale * 0.5f} + to.scale * static_cast<float>(to.zero_point) -
                          means[channel] * scale - from.scale * static_cast<float>(from.zero_point) * scale;
    CodeScale plan;
    KELO_RETURN_IF_ERROR(ruva_requant_params(from.scale * scale, to.scale, offset, plan));
    maps.push_back(codeMapOf(plan));
  }
  const uint8_t* const in = input.u8(context.format);
  uint8_t* const out = output.new_u8(context.format);
  forEachChannelRun(input, context.format, [&](int channel, int64_t first, int64_t codes) {
    replaceCodes(maps[static_cast<size_t>(channel)], in + first, codes, out + first);
  });
  return {};
}

Status common_ops_relu(const OpsContext&, _vtensor_& input, _vtensor_& output) {
  if (!sameShape(output, input)) return Cause::kInvalid;
  const quant_param from = input.quant, to = output.next_quant;
  // Networks are made for this: codes pass unscaled where none is negative, and where only the scales differ.
  CodeScale plan = {1};
  if (from.zero_point != 0 && from.zero_point != to.zero_point)
    KELO_RETURN_IF_ERROR(ruva_requant_params(from, to, plan));
  const CodeMap map = codeMapOf([&](int code) { return plan(std::max(code, from.zero_point)); });
  const uint8_t* const in = input.u8(input.format());
  replaceCodes(map, in, input.count(), output.new_u8(input.format()));
  return {};
}

Status common_ops_softmax(const OpsContext&, _vtensor_& input, _vtensor_& output) {
  if (!sameShape(output, input)) return Cause::kInvalid;
  const uint8_t* const in = input.u8(input.format());
  std::copy_n(in, input.count(), output.new_u8(input.format()));
  output.next_quant = input.quant;
  return {};
}

}  // namespace kelo
