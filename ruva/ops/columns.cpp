/*
 * Copies image codes into the matrix of a convolution (im2col) and adds such a matrix back onto an
 * image (col2im), once for each order of elements. The matrix is written or read strictly from
 * front to back, so the nesting of the loops is its layout and cannot be changed alone. The im2col
 * functions handle a range of output rows, while the col2im functions go through all pixels and
 * leave out those taps that fall outside of the image.
 */
#include "ruva/ops/columns.h"

#include <algorithm>

#include "imagelib/base/saturate.h"

namespace kelo {

void ruva_im2col_nhwc(const PaddedImages& images, int64_t image, const conv_param& param, const PixelRows& rows,
                      uint8_t* columns) {
  // Neighbouring taps lie together unless the kernel is dilated.
  const int runs = param.dilation_w == 1 ? 1 : param.kernel_w;
  // With a kernel_w of 3 and 4 channels this is one run of 12 codes, or three runs of 4 when the
  // kernel is dilated.
  const int run = param.kernel_w / runs * images.channels;
  for (int y = rows.first; y < rows.end; ++y) {
    for (int x = 0; x < rows.width; ++x) {
      for (int ky = 0; ky < param.kernel_h; ++ky) {
        const int row = y * param.stride_h + ky * param.dilation_h;
        for (int kx = 0; kx < runs; ++kx)
          columns = std::copy_n(images.at(image, 0, row, x * param.stride_w + kx * param.dilation_w), run, columns);
      }
    }
  }
}

void ruva_im2col_nchw(const PaddedImages& images, int64_t image, const conv_param& param, const PixelRows& rows,
                      uint8_t* columns) {
  for (int plane = 0; plane < images.planes; ++plane) {
    for (int ky = 0; ky < param.kernel_h; ++ky) {
      for (int kx = 0; kx < param.kernel_w; ++kx) {
        // The pixels are the innermost loops, so one row of the matrix holds the same tap for all
        // pixels of the range.
        for (int y = rows.first; y < rows.end; ++y) {
          const int row = y * param.stride_h + ky * param.dilation_h;
          // Points to the tap of the row's first pixel; the others follow at steps of stride_w.
          const uint8_t* in = images.at(image, plane, row, kx * param.dilation_w);
          for (int x = 0; x < rows.width; ++x) *columns++ = in[x * param.stride_w];
        }
      }
    }
  }
}

void ruva_col2im_nhwc(const uint8_t* columns, int h, int w, const conv_param& param, const OverlapImage& image) {
  for (int y = 0; y < h; ++y) {
    for (int x = 0; x < w; ++x) {
      for (int ky = 0; ky < param.kernel_h; ++ky) {
        const int row = y * param.stride_h - param.pad_top + ky * param.dilation_h;
        // The columns move on in the loop's header, so that a tap outside of the image is still
        // passed over in the matrix.
        for (int kx = 0; kx < param.kernel_w; ++kx, columns += image.channels) {
          const int column = x * param.stride_w - param.pad_left + kx * param.dilation_w;
          if (row < 0 || row >= image.height || column < 0 || column >= image.width) continue;
          uint8_t* out = image.at(row, column);
          // Both codes contain the zero point, so it is taken off once. With a zero of 128, 200 +
          // 200 - 128 = 272 is stored as 255, and a further 100 makes 227, where the uncut sum
          // would give 244.
          for (int i = 0; i < image.channels; ++i) out[i] = saturateU8(out[i] + columns[i] - image.zero);
        }
      }
    }
  }
}

void ruva_col2im_nchw(const uint8_t* columns, int h, int w, const conv_param& param, const OverlapImage& image) {
  uint8_t* plane = image.codes;
  // The planes lie directly one after the other, so pixelStride plays no part here.
  for (int channel = 0; channel < image.channels; ++channel, plane += int64_t{image.height} * image.width) {
    for (int ky = 0; ky < param.kernel_h; ++ky) {
      for (int kx = 0; kx < param.kernel_w; ++kx) {
        // Moves on by a whole matrix row of w pixels, even when the image row is outside and
        // skipped.
        for (int y = 0; y < h; ++y, columns += w) {
          const int row = y * param.stride_h - param.pad_top + ky * param.dilation_h;
          if (row < 0 || row >= image.height) continue;
          uint8_t* out = plane + int64_t{row} * image.width;
          for (int x = 0; x < w; ++x) {
            const int column = x * param.stride_w - param.pad_left + kx * param.dilation_w;
            if (column >= 0 && column < image.width) out[column] = saturateU8(out[column] + columns[x] - image.zero);
          }
        }
      }
    }
  }
}

}  // namespace kelo
