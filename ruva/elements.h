// Elements of a tensor by batch, channel, row and column, in whichever order they lie in memory.
#pragma once

#include <algorithm>
#include <cstdint>

#include "ruva/vtensor.h"

namespace kelo {

struct Extent {
  int32_t n, c, h, w;
};

inline Extent extentOf(const _vtensor_& tensor) { return {tensor.n, tensor.c, tensor.h, tensor.w}; }

// How far apart neighbours along each dimension lie.
struct Strides {
  int64_t n, c, h, w;

  int64_t offset(int64_t batch, int64_t channel, int64_t y, int64_t x) const {
    return batch * n + channel * c + y * h + x * w;
  }
};

// In elements, not bytes. With n, c, h, w of 1, 2, 3, 4, NHWC gives 24, 1, 8, 2: the next row is 4
// * 2 = 8 elements on. A format without a case of its own is taken as NCHW. The sizes are widened
// first so that their products don't overflow 32 bits.
inline Strides stridesOf(const Extent& extent, tensor_format format) {
  const int64_t n = extent.n, c = extent.c, h = extent.h, w = extent.w;
  switch (format) {
    case FMT_NHWC:
      return {h * w * c, 1, w * c, c};
    case FMT_HWCN:
      return {1, n, w * c * n, c * n};
    case FMT_CHWN:
      return {1, h * w * n, w * n, n};
    default:
      return {c * h * w, h * w, w, 1};
  }
}

// The two memories must not overlap.
template <class T>
void copyElements(const Extent& extent, const T* from, const Strides& fromSteps, T* to, const Strides& toSteps) {
  // Channels or columns that are neighbours on both sides are copied in one go. Sizes of 1 count
  // too: with a single n, HWCN has whole pixels and CHWN has whole rows.
  const bool wholePixels = fromSteps.c == 1 && toSteps.c == 1, wholeRows = fromSteps.w == 1 && toSteps.w == 1;
  for (int image = 0; image < extent.n; ++image) {
    for (int y = 0; y < extent.h; ++y) {
      const T* in = from + fromSteps.offset(image, 0, y, 0);
      T* out = to + toSteps.offset(image, 0, y, 0);
      if (wholePixels) {
        for (int x = 0; x < extent.w; ++x) std::copy_n(in + x * fromSteps.w, extent.c, out + x * toSteps.w);
        continue;
      }
      for (int channel = 0; channel < extent.c; ++channel, in += fromSteps.c, out += toSteps.c) {
        if (wholeRows)
          std::copy_n(in, extent.w, out);
        else
          for (int x = 0; x < extent.w; ++x) out[x * toSteps.w] = in[x * fromSteps.w];
      }
    }
  }
}

}  // namespace kelo
