/*
 * Finds medians of bytes with histograms, for a plain array and for the colour of an NV21 image
 * under a mask. medianColor walks over the mask, not the image, and adds one pixel for each
 * covered mask sample to three histograms. The exported functions check their arguments and pack
 * the result into one number.
 */
#include "imagelib/filters/median.h"

#include <algorithm>

#include "imagelib/base/histogram.h"
#include "imagelib/base/result.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// 0 for a single value, as callers rely on.
uint8_t medianOf(const Histogram& values) {
  return values.count() < 2 ? uint8_t{0} : static_cast<uint8_t>(values.median());
}

}  // namespace

std::optional<YuvBytes> medianColor(const VImage& image, ConstPlane mask) {
  constexpr uint8_t kCovered = 128;
  // Chroma is a plane of byte pairs, so its width counts bytes and has to be at least 2.
  const ConstPlane luma = plane(image), chroma = plane(evenPart(image), 1);
  if (chroma.width < 2 || chroma.height < 1) return {};
  const float scaleX = static_cast<float>(luma.width) / static_cast<float>(mask.width);
  const float scaleY = static_cast<float>(luma.height) / static_cast<float>(mask.height);
  Histogram y, u, v;
  for (int row = 0; row < mask.height; ++row) {
    const int imageRow = std::min(static_cast<int>(scaleY * static_cast<float>(row)), luma.height - 1);
    const uint8_t *lumaRow = luma.row(imageRow), *chromaRow = chroma.row(std::min(imageRow / 2, chroma.height - 1));
    for (int x = 0; x < mask.width; ++x) {
      if (mask.row(row)[x] < kCovered) continue;
      // The image position is rounded down: with a mask 15 wide on an image 38 wide, x = 3 gives
      // 7.6, thus column 7, whose chroma pair starts at byte 6.
      const int column = std::min(static_cast<int>(scaleX * static_cast<float>(x)), luma.width - 1);
      y.add(lumaRow[column]);
      const uint8_t* pair = chromaRow + std::min(column / 2 * 2, chroma.width - 2);
      // NV21 stores V before U.
      v.add(pair[0]);
      u.add(pair[1]);
    }
  }
  if (y.count() == 0) return {};
  return YuvBytes{medianOf(y), medianOf(u), medianOf(v)};
}

}  // namespace kelo

using namespace kelo;

// Null or empty input leaves the histogram empty and gives 0.
uint8_t VFindMidVal_U8(const uint8_t* values, int64_t count) {
  Histogram histogram;
  for (int64_t i = 0; values && i < count; ++i) histogram.add(values[i]);
  return medianOf(histogram);
}

int64_t VFindMidColorWithMask(const VImage* image, const VBLK* mask, uint32_t* color) {
  constexpr int64_t kNothingUnderMask = -100;
  if (!image || !mask || !color || !mask->pu8Data) return kNullArgument;
  if (mask->i32Width < 1 || mask->i32Height < 1) return kInvalidValue;
  if (image->u32PixelArrayFormat != kPixelNV21) return kFormatMismatch;
  if (!hasPixels(*image)) return kNullArgument;
  const std::optional<YuvBytes> median = medianColor(*image, plane(*mask));
  // With nothing under the mask the colour is set to 0, and the result tells this from a black
  // median.
  const auto [y, u, v] = median.value_or(YuvBytes{});
  *color = static_cast<uint32_t>(y << 16 | u << 8 | v);
  return median ? int64_t{kOk} : kNothingUnderMask;
}
