/*
 * Does the image operations on the processor and hands them out through a table of function
 * pointers. The two packers ask canPack first, then walk both pictures in blocks of 2 x 2 pixels,
 * writing luma for each pixel and one averaged chroma pair for each block. The mask resize is
 * worked out here, with `between` finding the source samples for rows and columns alike, while the
 * other two resizes go to the resize library in strips of rows. Nothing is kept from one call to
 * the next, and the results go into pixels that the caller provides.
 */
#include "fenx/base/image_operations.h"

#include <algorithm>
#include <vector>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "imagelib/base/cv_log.h"
#include "imagelib/base/interleave.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/cv_resize.h"

namespace kelo {
namespace {

// Chroma comes from whole 2 x 2 blocks, so that an odd size fits neither conversion.
bool canPack(const VImage& rgb, uint32_t rgbFormat, const VImage& yuv, uint32_t yuvFormat, const char* yuvName) {
  // The packers take width and height from the RGB image alone, so a smaller target has to be
  // turned away here, before a row is written.
  if (rgb.u32PixelArrayFormat == rgbFormat && yuv.u32PixelArrayFormat == yuvFormat && rgb.i32Width == yuv.i32Width &&
      rgb.i32Height == yuv.i32Height && rgb.i32Width % 2 == 0 && rgb.i32Height % 2 == 0)
    return true;
  FENX_LOG(Error, "unsupport image!");
  FENX_LOG(Error, "%s %s", yuvName, imageToString(VImage2VImageF(yuv)).c_str());
  FENX_LOG(Error, "rgbImg %s", imageToString(VImage2VImageF(rgb)).c_str());
  return false;
}

struct YuvPixel {
  int y, u, v;
};

// Full-range BT.601 with 6 bits of fraction.
YuvPixel ImgOpsCpu_rgbPixelToYuv(int b, int g, int r) {
  // The factors carry 15 bits that the shift drops and 6 that stay: 1230976 / 2^21 is 0.587 for
  // green. The largest product, 255 * 1230976, is about 314 million and fits an int.
  const auto part = [](int value, int factor) { return value * factor >> 15; };
  constexpr int kChromaZero = 8224;  // 128.5
  const int luma = part(b, 239072) + part(g, 1230976) + part(r, 627040);
  const int u = 32 * b - (part(g, 694784) + part(r, 353776));
  const int v = 32 * r - (part(g, 878048) + part(b, 170496));
  // Pure blue gives u = 8160 + 8224 = 16384, which is 256 after the shift, hence the upper limit.
  // No lower one is needed: full red and green without blue leave 65, which becomes 1.
  return {(luma + 32) >> 6, std::min((u + kChromaZero) >> 6, 255), std::min((v + kChromaZero) >> 6, 255)};
}

// The cast cuts off the fraction, so callers add 0.5 beforehand to round.
int tenBits(float value) { return std::clamp(static_cast<int>(value), 0, 1023); }

// A P010 sample fills the upper bits of its word.
uint16_t upperBits(int value) { return static_cast<uint16_t>(value << 6); }

uint16_t* samples(const VImage& image, int index, int y) {
  return reinterpret_cast<uint16_t*>(plane(image, index).row(y));
}

// The two samples between which a pixel of another size lies.
struct Between {
  int first, second;
  float weight;  // of the second
};

// Pixel 3 of 8 over 4 samples lies at 1.5: samples 1 and 2, weight 0.5. Pixel 7 lies at 3.5, past
// the last sample, which then serves as both.
Between between(int pixel, int size, int sourceSize) {
  const float place = static_cast<float>(pixel) * (static_cast<float>(sourceSize) / static_cast<float>(size));
  const int first = std::min(static_cast<int>(place), sourceSize - 1);
  return {first, std::min(first + 1, sourceSize - 1), place - static_cast<float>(first)};
}

// The destination decides the size; of a larger source only the upper left part is read. A sample
// equal to the limit counts as not above it.
Status ImgOpsCpu_threshold(const VImage& source, const VImage& destination, uint8_t above, uint8_t otherwise,
                           uint8_t limit) {
  const int width = destination.i32Width;
  if (source.i32Width < width || source.i32Height < destination.i32Height) return Cause::kUnsupported;
  for (int y = 0; y < destination.i32Height; ++y) {
    const uint8_t* in = plane(source).row(y);
    uint8_t* out = plane(destination).row(y);
    for (int x = 0; x < width; ++x) out[x] = in[x] > limit ? above : otherwise;
  }
  return {};
}

void blendRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower, float weight, int width,
               float* __restrict row) {
  for (int x = 0; x < width; ++x)
    row[x] = (1 - weight) * static_cast<float>(upper[x]) + weight * static_cast<float>(lower[x]);
}

// Row values lie between 0 and 255, so that even with the 0.5 for rounding the result fits a byte.
void interpolate(const float* __restrict row, const float* __restrict steps, const int32_t* __restrict columns,
                 const float* __restrict weights, int width, uint8_t* __restrict out) {
  for (int x = 0; x < width; ++x)
    out[x] = static_cast<uint8_t>(static_cast<int32_t>(row[columns[x]] + weights[x] * steps[columns[x]] + 0.5f));
}

// Columns are the same for every row, so their places and weights are worked out once and then
// only read by all strips. Each target row is blended from two source rows first and stretched
// sideways afterwards.
Status ImgOpsCpu_resizeBilinearGray(const VImage& source, const VImage& destination, Threads threads) {
  if (!hasPixels(source) || !hasPixels(destination)) return Cause::kUnsupported;
  const ConstPlane from = plane(source);
  const Plane to = plane(destination);
  std::vector<int32_t> columns;
  std::vector<float> weights;
  for (int x = 0; x < to.width; ++x) {
    const Between column = between(x, to.width, from.width);
    columns.push_back(column.first);
    weights.push_back(column.weight);
  }
  // The buffers for row and steps are made inside the strip's call, because strips may run at the
  // same time.
  parallelRows(threads, to.height, 1, [&](int first, int end) {
    // A row between two of the source, and how far it is from each of its samples to the next.
    std::vector<float> row(static_cast<size_t>(from.width)), steps(row.size());
    for (int y = first; y < end; ++y) {
      const Between rows = between(y, to.height, from.height);
      blendRows(from.row(rows.first), from.row(rows.second), rows.weight, from.width, row.data());
      // The last step is never written and stays 0 from the vector's construction. Pixels beyond
      // the last sample therefore repeat it, whatever their weight.
      for (int x = 1; x < from.width; ++x) steps[x - 1] = row[x] - row[x - 1];
      interpolate(row.data(), steps.data(), columns.data(), weights.data(), to.width, to.row(y));
    }
  });
  return {};
}

// One body for both library resizes, which differ only in the function given as the template
// argument. The strips share one writable copy of the target's description, as the caller's is
// const.
template <auto kResizeRows>
Status resizeByLibrary(const VImage& source, const VImage& destination, Threads threads) {
  constexpr int kRowsOfPairs = 4;  // a strip's chroma has whole rows
  VImage target = destination;
  const Status status = parallelRows(threads, destination.i32Height, kRowsOfPairs, [&](int first, int end) {
    return kResizeRows(&source, &target, first, end, nullptr);
  });
  return cvStatusOf(cvResultOf(status));
}

// Alpha is skipped. Luma goes out while the block's four chroma values are summed, with i / 2
// choosing the row and i % 2 the column.
Status ImgOpsCpu_rgbaToNV21(const VImage& rgba, const VImage& nv21) {
  if (!canPack(rgba, kPixelRGBA, nv21, kPixelNV21, "yuvImg")) return Cause::kUnsupported;
  const int width = rgba.i32Width;
  for (int y = 0; y < rgba.i32Height; y += 2) {
    const uint8_t* in[2];
    uint8_t* luma[2];
    for (int i = 0; i < 2; ++i) {
      in[i] = plane(rgba).row(y + i);
      luma[i] = plane(nv21).row(y + i);
    }
    uint8_t* vu = plane(nv21, 1).row(y / 2);
    for (int x = 0; x < width; x += 2) {
      // Starting at 2 rounds the later division by 4: a sum of 510 gives 512 >> 2 = 128 instead of
      // 127.
      int u = 2, v = 2;
      for (int i = 0; i < 4; ++i) {
        const int column = x + i % 2;
        const uint8_t* pixel = in[i / 2] + 4 * column;
        const YuvPixel yuv = ImgOpsCpu_rgbPixelToYuv(pixel[2], pixel[1], pixel[0]);
        luma[i / 2][column] = static_cast<uint8_t>(yuv.y);
        u += yuv.u;
        v += yuv.v;
      }
      // NV21 stores V before U.
      vu[x] = static_cast<uint8_t>(v >> 2);
      vu[x + 1] = static_cast<uint8_t>(u >> 2);
    }
  }
  return {};
}

// Goes over each pair of rows twice, first for luma and then for chroma, reading the pixels again
// through the pointers kept in `in`.
Status ImgOpsCpu_rgb48ToP010(const VImage& rgb, const VImage& p010) {
  if (!canPack(rgb, kPixelRGB16, p010, kPixelP010, "p010Img")) return Cause::kUnsupported;
  const int width = rgb.i32Width;
  for (int y = 0; y < rgb.i32Height; y += 2) {
    const uint16_t* in[2];
    for (int i = 0; i < 2; ++i) {
      const uint16_t* __restrict pixels = in[i] = samples(rgb, 0, y + i);
      uint16_t* __restrict luma = samples(p010, 0, y + i);
      for (int x = 0; x < width; ++x) {
        const float r = pixels[3 * x], g = pixels[3 * x + 1], b = pixels[3 * x + 2];
        luma[x] = upperBits(tenBits(0.299f * r + 0.587f * g + 0.114f * b + 0.5f));
      }
    }
    uint16_t* __restrict uv = samples(p010, 1, y / 2);
    for (int x = 0; x < width; x += 2) {
      int u = 0, v = 0;
      for (int i = 0; i < 4; ++i) {
        const uint16_t* pixel = in[i / 2] + 3 * (x + i % 2);
        const float r = pixel[0], g = pixel[1], b = pixel[2];
        // Each pixel is limited before it enters the sum: full blue alone reaches 512 + 511.5 +
        // 0.5 = 1024 and is cut to 1023.
        u += tenBits(512.0f - 0.168736f * r - 0.331264f * g + 0.5f * b + 0.5f);
        v += tenBits(512.0f + 0.5f * r - 0.418688f * g - 0.081312f * b + 0.5f);
      }
      // Averaging four values and moving them up by 6 bits is a single multiplication by 16.
      // Adding 32 rounds and the mask clears the low bits: a sum of 2050, an average of 512.5,
      // gives 32832, which is 513 << 6.
      uv[x] = static_cast<uint16_t>((u * 16 + 32) & 0xFFC0);
      uv[x + 1] = static_cast<uint16_t>((v * 16 + 32) & 0xFFC0);
    }
  }
  return {};
}

}  // namespace

// `pairs` counts pairs, not bytes, while both pitches are in bytes. The 64-bit row number keeps
// the offsets from overflowing 32 bits in large images.
void ImgOpsCpu_swapUV(uint8_t* destination, const uint8_t* source, int32_t pairs, int32_t rows,
                      int32_t destinationPitch, int32_t sourcePitch) {
  for (int64_t y = 0; y < rows; ++y) swapPairs(source + y * sourcePitch, pairs, destination + y * destinationPitch);
}

// Replaces the whole table, so entries set earlier don't survive the call.
void ImgOpsCpu_fillTable(ImageOperations& table) {
  table = {.swapUV = ImgOpsCpu_swapUV,
           .threshold = ImgOpsCpu_threshold,
           .resizeBilinearGray = ImgOpsCpu_resizeBilinearGray,
           .resizeNearest = resizeByLibrary<cvResizeNearest>,
           .resizeBilinear = resizeByLibrary<cvResizeBilinear>,
           .rgbaToNV21 = ImgOpsCpu_rgbaToNV21,
           .rgb48ToP010 = ImgOpsCpu_rgb48ToP010};
}

}  // namespace kelo
