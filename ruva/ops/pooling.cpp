// Planes are handled as images of one channel, so that one loop serves both orders of a tensor's elements.
#include <algorithm>
#include <vector>

#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"

namespace kelo {
namespace {

// The part of a kernel that lies inside the input.
struct Window {
  int first, end;

  Window(int output, int stride, int pad, int kernel, int size)
      : first(std::max(output * stride - pad, 0)), end(std::min(output * stride - pad + kernel, size)) {}
};

void takeLarger(const uint8_t* codes, int64_t count, uint8_t* largest) {
  for (int64_t i = 0; i < count; ++i) largest[i] = std::max(largest[i], codes[i]);
}

struct Pooling {
  const pool_param& param;
  int h, w, channels;  // of an input image
  int outWidth;

  // First down the columns over the whole width, then along the row.
  void poolRow(const uint8_t* image, int y, uint8_t* columns, uint8_t* out) const {
    const int64_t rowCodes = int64_t{w} * channels;
    std::fill_n(columns, rowCodes, 0);
    const Window rows(y, param.stride_h, param.pad_top, param.kernel_h, h);
    for (int row = rows.first; row < rows.end; ++row) takeLarger(image + row * rowCodes, rowCodes, columns);
    std::fill_n(out, int64_t{outWidth} * channels, 0);
    for (int x = 0; x < outWidth; ++x, out += channels) {
      const Window pixels(x, param.stride_w, param.pad_left, param.kernel_w, w);
      for (int pixel = pixels.first; pixel < pixels.end; ++pixel)
        takeLarger(columns + int64_t{pixel} * channels, channels, out);
    }
  }

  // Finds the first of the largest codes in each window of a row; -1 where there is none.
  void findRow(const uint8_t* image, int y, const uint8_t* largest, int32_t* index) const {
    const Window rows(y, param.stride_h, param.pad_top, param.kernel_h, h);
    for (int x = 0; x < outWidth; ++x) {
      const Window pixels(x, param.stride_w, param.pad_left, param.kernel_w, w);
      for (int channel = 0; channel < channels; ++channel, ++largest, ++index) {
        *index = -1;
        for (int row = rows.first; row < rows.end && *index < 0; ++row)
          for (int pixel = pixels.first; pixel < pixels.end && *index < 0; ++pixel)
            if (image[(int64_t{row} * w + pixel) * channels + channel] == *largest) *index = row * w + pixel;
      }
    }
  }
};

}  // namespace

Status common_ops_maxpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_* index,
                             const pool_param& param) {
  if (output.n != input.n || output.c != input.c) return Cause::kInvalid;
  CodeScale plan;
  const bool sameScale = input.quant == output.next_quant;
  if (!sameScale) KELO_RETURN_IF_ERROR(ruva_requant_params(input.quant, output.next_quant, plan));
  const CodeMap map = codeMapOf(plan);

  const tensor_format format = context.format;
  const int planes = format == FMT_NCHW ? input.c : 1;
  const Pooling pooling = {param, input.h, input.w, input.c / planes, output.w};
  const uint8_t* const in = input.u8(format);
  uint8_t* const out = output.new_u8(format);
  int32_t* indices = nullptr;
  if (index) {
    index->n = output.n, index->c = output.c, index->h = output.h, index->w = output.w;
    indices = index->new_s32(format);
  }
  const int64_t imageCodes = int64_t{input.h} * input.w * pooling.channels;
  const int64_t rowCodes = int64_t{output.w} * pooling.channels;
  parallelRows(context.threads, output.n * planes * output.h, 1, [&](int first, int end) {
    std::vector<uint8_t> columns(static_cast<size_t>(input.w) * static_cast<size_t>(pooling.channels));
    for (int row = first; row < end; ++row) {
      const uint8_t* const image = in + row / output.h * imageCodes;
      uint8_t* const codes = out + row * rowCodes;
      pooling.poolRow(image, row % output.h, columns.data(), codes);
      if (indices) pooling.findRow(image, row % output.h, codes, indices + row * rowCodes);
      if (!sameScale) replaceCodes(map, codes, rowCodes, codes);
    }
  });
  return {};
}

// Puts each code back to where it was the largest, and the zero point everywhere else.
Status common_ops_unpooling(const OpsContext& context, _vtensor_& input, _vtensor_& output, _vtensor_& index) {
  if (!sameShape(index, input) || output.n != input.n || output.c != input.c) return Cause::kInvalid;
  const tensor_format format = context.format;
  const int planes = format == FMT_NCHW ? input.c : 1, channels = input.c / planes;
  const uint8_t* codes = input.u8(format);
  const int32_t* positions = index.s32(format);
  uint8_t* const out = output.new_u8(format);
  std::fill_n(out, output.count(), saturateU8(output.next_quant.zero_point));
  const int64_t pixels = int64_t{input.h} * input.w, outPixels = int64_t{output.h} * output.w;
  for (int64_t image = 0; image < int64_t{input.n} * planes; ++image)
    for (int64_t pixel = 0; pixel < pixels; ++pixel)
      for (int channel = 0; channel < channels; ++channel, ++codes, ++positions)
        if (*positions >= 0 && *positions < outPixels)
          out[(image * outPixels + *positions) * channels + channel] = *codes;
  return {};
}

}  // namespace kelo
