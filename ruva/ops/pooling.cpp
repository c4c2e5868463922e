// Planes are handled as images of one channel, so that one loop serves both orders of a tensor's elements.
#include <algorithm>
#include <bit>
#include <vector>

#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"

namespace kelo {
namespace {

// The part of a kernel that lies inside the input.
struct Window {
  // Half-open, and empty where first >= end, as when a kernel lies wholly in the padding.
  int first, end;

  // With stride 2, pad 1, kernel 3 and size 5, output 0 starts at -1 and gets [0, 2), while output
  // 2 starts at 3 and gets [3, 5).
  Window(int output, int stride, int pad, int kernel, int size)
      : first(std::max(output * stride - pad, 0)), end(std::min(output * stride - pad + kernel, size)) {}
};

struct Pooling {
  const pool_param& param;
  // In FMT_NCHW each plane is an image of its own; otherwise the channels lie interleaved and are
  // pooled side by side.
  int h, w, channels;  // of an input image
  int outWidth;

  Pooling(const OpsContext& context, const _vtensor_& input, const _vtensor_& output, const pool_param& param)
      : param(param), h(input.h), w(input.w), channels(context.format == FMT_NCHW ? 1 : input.c), outWidth(output.w) {}

  // Calls add(codes or what they gave, count, result) first down the columns over the whole width, then along the row.
  template <class T, class Add>
  void poolRow(const uint8_t* image, int y, T* columns, T* out, Add&& add) const {
    const int64_t rowCodes = int64_t{w} * channels;
    // 0 starts both uses: it adds nothing to a sum, and no uint8_t code is smaller. An empty
    // window therefore gives 0.
    std::fill_n(columns, rowCodes, T{0});
    const Window rows(y, param.stride_h, param.pad_top, param.kernel_h, h);
    // The rows are combined once for a whole output row. Windows that overlap sideways share the
    // result, so each then takes kernel_w steps instead of kernel_h * kernel_w.
    for (int row = rows.first; row < rows.end; ++row) add(image + row * rowCodes, rowCodes, columns);
    std::fill_n(out, int64_t{outWidth} * channels, T{0});
    for (int x = 0; x < outWidth; ++x, out += channels) {
      const Window pixels(x, param.stride_w, param.pad_left, param.kernel_w, w);
      for (int pixel = pixels.first; pixel < pixels.end; ++pixel)
        add(columns + int64_t{pixel} * channels, channels, out);
    }
  }

  // Finds the first of the largest codes in each window of a row; -1 where there is none.
  void findRow(const uint8_t* image, int y, const uint8_t* largest, int32_t* index) const {
    const Window rows(y, param.stride_h, param.pad_top, param.kernel_h, h);
    for (int x = 0; x < outWidth; ++x) {
      const Window pixels(x, param.stride_w, param.pad_left, param.kernel_w, w);
      for (int channel = 0; channel < channels; ++channel, ++largest, ++index) {
        *index = -1;
        // Going by rows and then by pixels gives ties to the upper and then to the left one. The
        // index counts the pixels of one image and leaves out the channel: row 2, pixel 3 at a
        // width of 5 give 13.
        for (int row = rows.first; row < rows.end && *index < 0; ++row)
          for (int pixel = pixels.first; pixel < pixels.end && *index < 0; ++pixel)
            if (image[(int64_t{row} * w + pixel) * channels + channel] == *largest) *index = row * w + pixel;
      }
    }
  }
};

void takeLarger(const uint8_t* codes, int64_t count, uint8_t* largest) {
  for (int64_t i = 0; i < count; ++i) largest[i] = std::max(largest[i], codes[i]);
}

// A template because poolRow first adds uint8_t codes to the columns and then int32_t columns to
// the sums.
struct AddUp {
  template <class T>
  void operator()(const T* values, int64_t count, int32_t* sums) const {
    for (int64_t i = 0; i < count; ++i) sums[i] += values[i];
  }
};

// Divides sums of codes by their number, with halves rounded up.
struct Average {
  int count, shift;
  int32_t multiplier;

  // For 9 codes the shift is 13 + 4 = 17 and the multiplier 131072 / 9, rounded to 14564, so that
  // a sum of 2295 gives 255. The cap at 22, reached at 257 codes, keeps a full sum times the
  // multiplier near 2^30, where int32_t has room.
  explicit Average(int count)
      : count(count),
        shift(std::min(13 + static_cast<int>(std::bit_width(static_cast<uint32_t>(count - 1))), 22)),
        multiplier(static_cast<int32_t>(std::lround(std::ldexp(1.0, shift) / count))) {}

  uint8_t operator()(int32_t sum) const { return saturateU8((sum * multiplier + (1 << (shift - 1))) >> shift); }
};

}  // namespace

Status common_ops_maxpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                             const pool_param& param) {
  if (output.n != input.n || output.c != input.c) return Cause::kInvalid;
  CodeScale plan;
  const bool sameScale = input.quant == output.next_quant;
  // With equal quantisation the codes stay as they are; the plan is left empty and the map made
  // from it is not used.
  if (!sameScale) KELO_RETURN_IF_ERROR(ruva_requant_params(input.quant, output.next_quant, plan));
  const CodeMap map = codeMapOf(plan);

  const tensor_format format = context.format;
  const Pooling pooling(context, input, output, param);
  const uint8_t* const in = input.u8(format);
  uint8_t* const out = output.new_u8(format);
  int32_t* indices = nullptr;
  if (index) {
    index->n = output.n, index->c = output.c, index->h = output.h, index->w = output.w;
    indices = index->new_s32(format);
  }
  const int64_t imageCodes = int64_t{input.h} * input.w * pooling.channels;
  const int64_t rowCodes = int64_t{output.w} * pooling.channels;
  const int planes = input.c / pooling.channels;
  // Rows are numbered through all images: with an output.h of 4, row 9 is row 1 of image 2. Each
  // row writes only its own codes and indices, so the threads need no lock.
  parallelRows(context.threads, output.n * planes * output.h, 1, [&](int first, int end) {
    std::pmr::vector<uint8_t> columns(static_cast<size_t>(input.w) * static_cast<size_t>(pooling.channels),
                                      context.memory);
    for (int row = first; row < end; ++row) {
      const uint8_t* const image = in + row / output.h * imageCodes;
      uint8_t* const codes = out + row * rowCodes;
      pooling.poolRow(image, row % output.h, columns.data(), codes, takeLarger);
      // The search compares with the input's codes, so it has to come before replaceCodes
      // overwrites them in place.
      if (indices) pooling.findRow(image, row % output.h, codes, indices + row * rowCodes);
      if (!sameScale) replaceCodes(map, codes, rowCodes, codes);
    }
  });
  return {};
}

// Padding counts as elements of code 0.
Status common_ops_avepooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, const pool_param& param) {
  if (output.n != input.n || output.c != input.c) return Cause::kInvalid;
  const Pooling pooling(context, input, output, param);
  const uint8_t* const in = input.u8(context.format);
  uint8_t* const out = output.new_u8(context.format);
  const int64_t imageCodes = int64_t{input.h} * input.w * pooling.channels;
  const int64_t rowCodes = int64_t{output.w} * pooling.channels;
  // Networks give the lower and right padding only where it is larger.
  const int paddedBottom = input.h + std::max(param.pad_bottom, param.pad_top);
  const int paddedRight = input.w + std::max(param.pad_right, param.pad_left);
  const int planes = input.c / pooling.channels;
  parallelRows(context.threads, output.n * planes * output.h, 1, [&](int first, int end) {
    std::pmr::vector<int32_t> columns(static_cast<size_t>(input.w) * static_cast<size_t>(pooling.channels),
                                      context.memory);
    std::pmr::vector<int32_t> sums(static_cast<size_t>(rowCodes), context.memory);
    Average average(1);
    for (int row = first; row < end; ++row) {
      pooling.poolRow(in + row / output.h * imageCodes, row % output.h, columns.data(), sums.data(), AddUp());
      const int top = row % output.h * param.stride_h - param.pad_top;
      // Upper and left padding count in full, but a kernel is cut at the lower and right padded
      // edges: with h 6, no padding, kernel 3 and stride 2, row 2 starts at 4 and has a height of
      // 2.
      const int height = std::min(param.kernel_h, paddedBottom - top);
      const int32_t* sum = sums.data();
      uint8_t* codes = out + row * rowCodes;
      for (int x = 0; x < output.w; ++x, sum += pooling.channels, codes += pooling.channels) {
        const int width = std::min(param.kernel_w, paddedRight - (x * param.stride_w - param.pad_left));
        // Such a window starts at or past a padded edge. Leaving here keeps Average from dividing
        // by a count of 0, and two negative sides from giving a positive count.
        if (height <= 0 || width <= 0) {
          std::fill_n(codes, pooling.channels, saturateU8(output.next_quant.zero_point));
          continue;
        }
        // The factors are worked out anew only when the number of elements changes.
        if (average.count != height * width) average = Average(height * width);
        std::transform(sum, sum + pooling.channels, codes, average);
      }
    }
  });
  return {};
}

// Puts each code back to where it was the largest, and the zero point everywhere else.
Status common_ops_unpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& index) {
  // The output's height and width are free, as positions outside of its images are skipped below.
  if (!sameShape(index, input) || output.n != input.n || output.c != input.c) return Cause::kInvalid;
  const tensor_format format = context.format;
  const int planes = format == FMT_NCHW ? input.c : 1, channels = input.c / planes;
  const uint8_t* codes = input.u8(format);
  const int32_t* positions = index.s32(format);
  uint8_t* const out = output.new_u8(format);
  std::fill_n(out, output.count(), saturateU8(output.next_quant.zero_point));
  const int64_t pixels = int64_t{input.h} * input.w, outPixels = int64_t{output.h} * output.w;
  // Where two windows chose the same position, the later code replaces the earlier one. The -1
  // that max pooling gives for an empty window is skipped.
  for (int64_t image = 0; image < int64_t{input.n} * planes; ++image)
    for (int64_t pixel = 0; pixel < pixels; ++pixel)
      for (int channel = 0; channel < channels; ++channel, ++codes, ++positions)
        if (*positions >= 0 && *positions < outPixels)
          out[(image * outPixels + *positions) * channels + channel] = *codes;
  return {};
}

}  // namespace kelo
