// A layer's input with the padding around it, so that kernels needn't look for its edges.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "ruva/ops_table.h"

namespace kelo {

struct PaddedImages {
  std::vector<uint8_t> copy;  // empty where nothing is padded
  const uint8_t* codes;
  int height, width, channels;

  // Rows of pixels of `channels` codes. Padding takes the code that counts as 0.
  PaddedImages(const uint8_t* input, int64_t images, int h, int w, int channels, const conv_param& param, uint8_t zero)
      : codes(input),
        height(h + param.pad_top + param.pad_bottom),
        width(w + param.pad_left + param.pad_right),
        channels(channels) {
    if (height == h && width == w) return;
    copy.assign(static_cast<size_t>(images * height * width * channels), zero);
    codes = copy.data();
    for (int64_t image = 0; image < images; ++image) {
      for (int y = 0; y < h; ++y) {
        const int64_t out = (image * height + y + param.pad_top) * width + param.pad_left;
        std::copy_n(input + (image * h + y) * w * channels, int64_t{w} * channels, copy.data() + out * channels);
      }
    }
  }

  const uint8_t* at(int64_t image, int y, int x) const { return codes + ((image * height + y) * width + x) * channels; }
};

}  // namespace kelo
