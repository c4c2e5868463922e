// The matrices that turn convolutions into products: a column holds the codes under the kernel at one pixel.
//
// In FMT_NHWC the columns lie one after the other, each in the order (kernel row, kernel column, channel). In FMT_NCHW
// the rows do, in the order (channel, kernel row, kernel column).
#pragma once

#include <cstdint>

#include "ruva/ops/padded_images.h"

namespace kelo {

// Some rows of output pixels.
struct PixelRows {
  int first, end, width;

  int pixels() const { return (end - first) * width; }
};

void ruva_im2col_nhwc(const PaddedImages& images, int64_t image, const conv_param& param, const PixelRows& rows,
                      uint8_t* columns);
void ruva_im2col_nchw(const PaddedImages& images, int64_t image, const conv_param& param, const PixelRows& rows,
                      uint8_t* columns);

// An image of codes on which the kernels of neighbouring pixels overlap. What they add counts from the zero point.
struct OverlapImage {
  uint8_t* codes;
  int channels, height, width, zero;
  int pixelStride;  // in FMT_NHWC

  uint8_t* at(int y, int x) const { return codes + (int64_t{y} * width + x) * pixelStride; }
};

// Add the columns of h x w pixels to the image. Sums are cut off at 0 and 255 each time, so that their order, which is
// that of the matrix in memory, is part of the result.
void ruva_col2im_nhwc(const uint8_t* columns, int h, int w, const conv_param& param, const OverlapImage& image);
void ruva_col2im_nchw(const uint8_t* columns, int h, int w, const conv_param& param, const OverlapImage& image);

}  // namespace kelo
