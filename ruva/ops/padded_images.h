// A layer's input with the padding around it, so that kernels needn't look for its edges.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "ruva/ops_table.h"

namespace kelo {

// In FMT_NCHW each channel is a plane of its own; in FMT_NHWC one plane holds all channels of its pixels.
class PaddedImages {
 public:
  PaddedImages(const OpsContext& context, _vtensor_& input, const conv_param& param)
      : planes(context.format == FMT_NCHW ? input.c : 1),
        height(input.h + param.pad_top + param.pad_bottom),
        width(input.w + param.pad_left + param.pad_right),
        channels(context.format == FMT_NCHW ? 1 : input.c),
        codes_(input.u8(context.format)),
        padded_(context.memory) {
    if (height == input.h && width == input.w) return;
    padded_.assign(static_cast<size_t>(int64_t{input.n} * planes * height * width * channels),
                   static_cast<uint8_t>(input.quant.zero_point));
    const int64_t rowCodes = int64_t{input.w} * channels;
    for (int64_t plane = 0; plane < int64_t{input.n} * planes; ++plane) {
      for (int y = 0; y < input.h; ++y) {
        const int64_t out = ((plane * height + y + param.pad_top) * width + param.pad_left) * channels;
        std::copy_n(codes_ + (plane * input.h + y) * rowCodes, rowCodes, padded_.data() + out);
      }
    }
    codes_ = padded_.data();
  }

  const uint8_t* at(int64_t image, int plane, int y, int x) const {
    return codes_ + (((image * planes + plane) * height + y) * width + x) * channels;
  }

  const int planes, height, width, channels;

 private:
  const uint8_t* codes_;
  std::pmr::vector<uint8_t> padded_;  // empty where there is no padding
};

}  // namespace kelo
