// Planes are handled as images of one channel, so that one loop serves both orders of a tensor's elements.
#include <algorithm>
#include <cmath>
#include <vector>

#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"

namespace kelo {
namespace {

// Two neighbours and the second one's weight, of 256.
struct Sample {
  int first, second, weight;
};

// Finds for each output place the two input places around it. From 4 to 8 without aligned corners
// the scale is 0.5, so output 3 lies at 1.5 and gets {1, 2, 128}. From 4 to 7 with aligned corners
// it is 3 / 6, and output 6 falls on the last input, 3.
std::pmr::vector<Sample> samplesOf(const OpsContext& context, int size, int outputSize, bool alignCorners) {
  const int steps = outputSize - alignCorners;
  // A single output with aligned corners has no steps, and would divide by zero; it takes the
  // first input.
  const float scale = steps == 0 ? 0 : static_cast<float>(size - alignCorners) / static_cast<float>(steps);
  std::pmr::vector<Sample> samples(context.memory);
  for (int i = 0; i < outputSize; ++i) {
    const float place = scale * static_cast<float>(i);
    // Float rounding may bring the place up to `size`, so both neighbours are held within the
    // input and the weight below 256.
    const int first = std::min(static_cast<int>(place), size - 1);
    samples.push_back({first, std::min(first + 1, size - 1),
                       std::min(static_cast<int>((place - static_cast<float>(first)) * 256), 255)});
  }
  return samples;
}

// Resamples one row across its width. Both weights add up to 256, so a result is at most 255 * 256
// = 65280 and fits 16 bits.
struct Stretch {
  std::pmr::vector<Sample> columns;
  int channels;

  // In units of 1 / 256.
  void operator()(const uint8_t* row, uint16_t* out) const {
    for (const Sample& column : columns) {
      const uint8_t* const left = row + int64_t{column.first} * channels;
      const uint8_t* const right = row + int64_t{column.second} * channels;
      for (int i = 0; i < channels; ++i)
        *out++ = static_cast<uint16_t>((256 - column.weight) * left[i] + column.weight * right[i]);
    }
  }
};

// Both directions have brought a factor of 256, which the shift takes off, rounding down. From
// 3840 (15 * 256) and 7680 (30 * 256) with weight 64 comes 1228800 >> 16 = 18, of 18.75.
void blend(const std::pmr::vector<uint16_t>& upper, const std::pmr::vector<uint16_t>& lower, int weight, uint8_t* out) {
  const uint16_t* const from = upper.data();
  const uint16_t* const to = lower.data();
  const size_t count = upper.size();
  for (size_t i = 0; i < count; ++i) out[i] = static_cast<uint8_t>((from[i] * (256 - weight) + to[i] * weight) >> 16);
}

}  // namespace

Status common_ops_interp(const OpsContext& context, _vtensor_& input, _vtensor_& output, bool align_corners) {
  // An empty input has no neighbours to offer, and the last index would be -1.
  if (output.n != input.n || output.c != input.c || input.h < 1 || input.w < 1) return Cause::kInvalid;
  if (sameShape(input, output)) {
    output.next_quant = input.quant;
    return common_ops_copy(context, input, output);
  }
  // Networks are made for this: scales count only where the zero points differ.
  const quant_param from = input.quant, to = output.next_quant;
  const bool rescales = from.zero_point != to.zero_point;
  // The half step makes dropping the fraction a rounding to the nearest code.
  const float offset = (to.scale * 0.5f + to.scale * static_cast<float>(to.zero_point)) -
                       from.scale * static_cast<float>(from.zero_point);
  CodeScale plan;
  if (rescales) KELO_RETURN_IF_ERROR(ruva_requant_params(from.scale, to.scale, offset, plan));
  const CodeMap map = codeMapOf(plan);

  const int planes = context.format == FMT_NCHW ? input.c : 1;
  const Stretch stretch = {samplesOf(context, input.w, output.w, align_corners), input.c / planes};
  const std::pmr::vector<Sample> rows = samplesOf(context, input.h, output.h, align_corners);
  const int64_t rowCodes = int64_t{input.w} * stretch.channels, outRowCodes = int64_t{output.w} * stretch.channels;
  const uint8_t* const in = input.u8(context.format);
  uint8_t* const out = output.new_u8(context.format);
  parallelRows(context.threads, output.n * planes * output.h, 1, [&](int first, int end) {
    std::pmr::vector<uint16_t> upper(static_cast<size_t>(outRowCodes), context.memory), lower(upper, context.memory);
    // -1 stands for no row, so the first use of either buffer always fills it.
    int64_t upperRow = -1, lowerRow = -1;  // which ones the two hold
    const auto take = [&](int64_t row, int64_t& held, std::pmr::vector<uint16_t>& stretched) {
      if (held != row) stretch(in + row * rowCodes, stretched.data());
      held = row;
    };
    for (int row = first; row < end; ++row) {
      const Sample& sample = rows[static_cast<size_t>(row % output.h)];
      // The first input row of the plane that this output row belongs to, counted through all
      // images and planes.
      const int64_t top = int64_t{row / output.h} * input.h;
      // Going down, the lower row often becomes the upper one, and swapping saves stretching it
      // again. From 4 to 8 rows, output row 1 lies between inputs 0 and 1 and row 2 between 1 and
      // 2, so that only input 2 is new.
      if (lowerRow == top + sample.first) {
        std::swap(upper, lower);
        std::swap(upperRow, lowerRow);
      }
      take(top + sample.first, upperRow, upper);
      take(top + sample.second, lowerRow, lower);
      uint8_t* const codes = out + row * outRowCodes;
      blend(upper, lower, sample.weight, codes);
      // Done in place after blending, so that the codes are mixed in the input's scale.
      if (rescales) replaceCodes(map, codes, outRowCodes, codes);
    }
  });
  return {};
}

}  // namespace kelo
