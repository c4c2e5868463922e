// Layers that take several tensors element by element. Their sums have room in 32 bits, whatever the parts do.
#include <algorithm>
#include <array>

#include "ruva/elements.h"
#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr size_t kMostInputs = 8;
constexpr int kPart = 1 << 10;  // codes whose sums stay in the nearest cache

// scale * (a - zero of a) * (b - zero of b), in units of the output.
struct ProductPlan {
  SumScale sum;
  // In units of `sum`, `both` is the scale of a product, `first` and `second` are that scale times
  // the zero point of a and of b, and `rest` gathers what depends on no code.
  uint32_t both = 0, first = 0, second = 0, rest = 0;

  // The product is multiplied out: with zeros of 10 and 20, codes 12 and 23 give 276 - 240 - 230 +
  // 200 = 6, which is 2 * 3. Steps on the way may fall below 0 and wrap, which unsigned arithmetic
  // allows; only the total has to fit.
  uint8_t operator()(uint32_t a, uint32_t b) const { return sum(rest - a * second + (a * both - first) * b); }
};

Status productPlanOf(const quant_param& a, const quant_param& b, const quant_param& to, ProductPlan& plan) {
  const float scale = a.scale * b.scale;
  const auto zeroA = static_cast<float>(a.zero_point), zeroB = static_cast<float>(b.zero_point);
  const float zeros = scale * zeroA * zeroB, zero = to.scale * static_cast<float>(to.zero_point);
  // Half an output step makes the later shift, which rounds down, round to the nearest code. The
  // output's zero point is added here as well.
  const float rest = (zeros + to.scale * 0.5f) + zero;
  const float estimate = ((scale * 256 * 256 - zeros) - scale * zeroB * zeroA) + rest;
  // The extremes lie at the ends of the code range: both codes at 0 or both at 255 for the
  // highest, opposite ends for the lowest. With zeros of 128 the products reach 16384 and -16256,
  // times scale.
  const float highest = scale * std::max(zeroA * zeroB, (255 - zeroA) * (255 - zeroB)) + zero;
  const float lowest = zero - scale * std::max(zeroA * (255 - zeroB), (255 - zeroA) * zeroB);
  KELO_RETURN_IF_ERROR(ruva_requant_params_multi(estimate, std::max(highest, -lowest), to.scale, plan.sum));
  // units() needs the unit and factor that the call above sets, so these lines can't move before
  // it.
  plan.both = plan.sum.units(scale);
  plan.first = plan.sum.units(scale * zeroA);
  plan.second = plan.sum.units(scale * zeroB);
  plan.rest = plan.sum.units(rest);
  return {};
}

// With steps of 0, an operand is the same for all codes.
template <int kStepA, int kStepB>
void multiplyRow(const uint8_t* a, const uint8_t* b, int64_t count, ProductPlan plan, uint8_t* out) {
  // The plan is a copy of its own, so writes through the uint8_t pointer can't change it and its
  // values can stay in registers.
  for (int64_t i = 0; i < count; ++i) out[i] = plan(a[i * kStepA], b[i * kStepB]);
}

// Dimensions of one element serve all those of the output.
Strides broadcastStrides(const _vtensor_& tensor, tensor_format format) {
  Strides strides = stridesOf(extentOf(tensor), format);
  // A stride of 0 makes every index along that dimension lead to the same element. A tensor of 16
  // channels and one pixel thus offers the same 16 codes at each pixel of the output.
  if (tensor.n == 1) strides.n = 0;
  if (tensor.c == 1) strides.c = 0;
  if (tensor.h == 1) strides.h = 0;
  if (tensor.w == 1) strides.w = 0;
  return strides;
}

bool isPair(const TensorList& inputs) {
  if (inputs.size() == 2) return true;
  RUVA_LOG("input size %d, ErrorCode = 0x%x", static_cast<int>(inputs.size()), kRuvaInvalidProduct);
  return false;
}

bool broadcastTo(const _vtensor_& output, const _vtensor_& a, const _vtensor_& b) {
  const auto fits = [](int size, int sizeA, int sizeB) {
    // Sizes 1 and 16 fit an output of 16; 8 and 16 fit none, and the output can't be larger than
    // both.
    return size == std::max(sizeA, sizeB) && (sizeA == sizeB || std::min(sizeA, sizeB) == 1);
  };
  return fits(output.n, a.n, b.n) && fits(output.c, a.c, b.c) && fits(output.h, a.h, b.h) && fits(output.w, a.w, b.w);
}

}  // namespace

Status common_ops_esum(const OpsContext& context, const TensorList& inputs, _vtensor_& output) {
  if (inputs.size() > kMostInputs) RUVA_LOG("num is too large, %d", static_cast<int>(inputs.size()));
  if (inputs.empty() || inputs.size() > kMostInputs) return Cause::kInvalid;
  const quant_param to = output.next_quant;
  float blackest = 0, estimate = 0;
  for (const _vtensor_* input : inputs) {
    if (!sameShape(*input, output)) return Cause::kInvalid;
    const float zero = input->quant.scale * static_cast<float>(input->quant.zero_point);
    // `blackest` becomes the sum for codes that are all 0, and `estimate` the one for codes that
    // are all 256.
    blackest -= zero;
    estimate += input->quant.scale * 256 - zero;
  }
  const float zero = to.scale * static_cast<float>(to.zero_point);
  blackest = (blackest + to.scale * 0.5f) + zero;
  estimate = (estimate + to.scale * 0.5f) + zero;
  SumScale plan;
  KELO_RETURN_IF_ERROR(ruva_requant_params_multi(estimate, -blackest, to.scale, plan));

  std::array<const uint8_t*, kMostInputs> codes = {};
  std::array<uint32_t, kMostInputs> factors = {};
  for (size_t i = 0; i < inputs.size(); ++i) {
    codes[i] = inputs[i]->u8(context.format);
    factors[i] = plan.units(inputs[i]->quant.scale);
  }
  uint8_t* const out = output.new_u8(context.format);
  parallelRows(context.threads, static_cast<int>(output.count()), kPart, [&](int first, int end) {
    std::array<uint32_t, kPart> sums;
    // The range may have any length; its last part can be shorter than kPart.
    for (; first < end; first += kPart) {
      const int count = std::min(kPart, end - first);
      // The constant part comes first and the codes are added to it. Two inputs of scale 0.5 with
      // zeros 10 and 20, and an output of scale 1 with zero 3, start at -15 + 0.5 + 3 = -11.5;
      // codes 30 and 24 add 27, and 15.5 becomes code 15.
      sums.fill(plan.units(blackest));
      for (size_t input = 0; input < inputs.size(); ++input) {
        const uint8_t* const added = codes[input] + first;
        for (int i = 0; i < count; ++i) sums[static_cast<size_t>(i)] += factors[input] * added[i];
      }
      std::transform(sums.begin(), sums.begin() + count, out + first, plan);
    }
  });
  return {};
}

Status common_ops_emul(const OpsContext& context, const TensorList& inputs, _vtensor_& output) {
  if (!isPair(inputs)) return refusal(kRuvaInvalidProduct);
  // No broadcasting here: both inputs need the full shape of the output before the work goes to
  // common_ops_mul.
  if (!sameShape(*inputs[0], output) || !sameShape(*inputs[1], output)) return Cause::kInvalid;
  return common_ops_mul(context, inputs, output);
}

Status common_ops_mul(const OpsContext& context, const TensorList& inputs, _vtensor_& output) {
  if (!isPair(inputs)) return refusal(kRuvaInvalidProduct);
  if (!broadcastTo(output, *inputs[0], *inputs[1])) return Cause::kInvalid;
  _vtensor_ &first = *inputs[0], &second = *inputs[1];
  ProductPlan plan;
  KELO_RETURN_IF_ERROR(productPlanOf(first.quant, second.quant, output.next_quant, plan));
  const tensor_format format = context.format;
  const uint8_t* const a = first.u8(format);
  const uint8_t* const b = second.u8(format);
  uint8_t* const out = output.new_u8(format);
  // With equal shapes the elements lie in the same order in all three tensors, so they can be
  // taken as one run without regard to dimensions.
  if (sameShape(first, output) && sameShape(second, output)) {
    parallelRows(context.threads, static_cast<int>(output.count()), kPart,
                 [&](int begin, int end) { multiplyRow<1, 1>(a + begin, b + begin, end - begin, plan, out + begin); });
    return {};
  }
  // The row of columns in FMT_NCHW, of channels in FMT_NHWC.
  const Strides stepsA = broadcastStrides(first, format), stepsB = broadcastStrides(second, format);
  const Strides steps = stridesOf(extentOf(output), format);
  const bool nchw = format == FMT_NCHW;
  const int count = nchw ? output.w : output.c;
  // An operand with a single element along the row gets a step of 0. If both have just one, so has
  // the output; count is then 1 and either version gives the same.
  const auto multiply = (nchw ? stepsA.w : stepsA.c) == 0   ? multiplyRow<0, 1>
                        : (nchw ? stepsB.w : stepsB.c) == 0 ? multiplyRow<1, 0>
                                                            : multiplyRow<1, 1>;
  const int columns = nchw ? output.c : output.w;
  parallelRows(context.threads, output.n * output.h, 1, [&](int begin, int end) {
    for (int row = begin; row < end; ++row) {
      for (int i = 0; i < columns; ++i) {
        // The dimension that multiplyRow runs along starts at 0, while this loop walks the other
        // one.
        const int channel = nchw ? i : 0, x = nchw ? 0 : i;
        const auto at = [&](const Strides& strides) {
          return strides.offset(row / output.h, channel, row % output.h, x);
        };
        multiply(a + at(stepsA), b + at(stepsB), count, plan, out + at(steps));
      }
    }
  });
  return {};
}

}  // namespace kelo
