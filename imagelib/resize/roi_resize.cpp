/*
 * Fills a rectangle of a two-plane 4:2:0 target by bilinear blending in 128ths. The rectangle only
 * selects target pixels: source places are target coordinates times the scales, counted from the
 * target's origin. Taps for all columns are computed once, for luma and for chroma bytes, and
 * blendRow then applies them to two luma rows and one chroma row at a time.
 */
#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

// The source samples of a target byte and the second one's share in 128ths.
struct ByteTap {
  uint16_t first, second, weight;
};

ByteTap tapAt(float position, int count) {
  // Position 2.75 gives samples 2 and 3 and a weight of 96. Beyond the last sample both indices
  // stay on it, so the capped weight has no effect.
  const int first = std::min(static_cast<int>(position), count - 1);
  const int weight = std::min(static_cast<int>((position - static_cast<float>(first)) * 128), 128);
  return {static_cast<uint16_t>(first), static_cast<uint16_t>(std::min(first + 1, count - 1)),
          static_cast<uint16_t>(weight)};
}

int lineValue(const uint8_t* row, const ByteTap& tap) {
  return row[tap.first] * (128 - tap.weight) + row[tap.second] * tap.weight;
}

// Whole groups of 8 columns keep one more bit of each line than the pairs of columns after them.
void blendRow(ConstPlane source, const ByteTap& row, const ByteTap* columns, int left, int right, uint8_t* out) {
  const uint8_t *upper = source.row(row.first), *lower = source.row(row.second);
  const int lowerWeight = row.weight, upperWeight = 128 - lowerWeight;
  int x = left;
  // Groups are counted from the left edge of the rectangle, so moving it can change the rounding
  // of a column.
  for (const int grouped = left + (right - left) / 8 * 8; x < grouped; ++x) {
    const int a = (lineValue(upper, columns[x]) + 32) >> 6, b = (lineValue(lower, columns[x]) + 32) >> 6;
    out[x] = static_cast<uint8_t>((a * upperWeight + b * lowerWeight + 128) >> 8);
  }
  // Columns go in pairs: with 13 of them, 8 are grouped, 4 are paired and the last keeps its old
  // value.
  for (const int paired = left + (right - left) / 2 * 2; x < paired; ++x) {
    const int a = (lineValue(upper, columns[x]) + 64) >> 7, b = (lineValue(lower, columns[x]) + 64) >> 7;
    out[x] = static_cast<uint8_t>((a * upperWeight + b * lowerWeight + 64) >> 7);
  }
}

}  // namespace

int64_t VImgResize_Bilinear_ROI(void* pool, const VImage* source, const VRECT* rect, VImage* target, float scaleX,
                                float scaleY) {
  return VImgResize_Bilinear_ROI_opt(pool, source, rect, target, scaleX, scaleY);
}

int64_t VImgResize_Bilinear_ROI_opt(void*, const VImage* source, const VRECT* rect, VImage* target, float scaleX,
                                    float scaleY) {
  if (!rect || !source || !target) return kNullArgument;
  for (const VImage* image : {source, const_cast<const VImage*>(target)})
    if (!image->ppu8Plane[0] || !image->ppu8Plane[1]) return kNullArgument;
  // Written as a negation so that NaN is refused too.
  if (!(scaleX > 0) || !(scaleY > 0)) return kInvalidValue;
  const uint32_t format = source->u32PixelArrayFormat;
  if (format != target->u32PixelArrayFormat || (format != kPixelNV21 && format != kPixelNV12)) return kFormatMismatch;

  const Plane luma = plane(*source, 0), chroma = plane(*source, 1);
  const Plane targetLuma = plane(*target, 0), targetChroma = plane(*target, 1);
  const int width = target->i32Width / 2 * 2;
  // Clamping right to at least left turns a reversed rectangle into an empty one, which succeeds
  // without writing.
  const int left = std::clamp(rect->left, 0, width), right = std::clamp(rect->right, left, width);
  const int top = std::clamp(rect->top, 0, target->i32Height),
            bottom = std::clamp(rect->bottom, top, target->i32Height);
  if (left == right || top == bottom || luma.width < 2 || chroma.height < 1) return kOk;

  // The first half holds the luma taps, the second those of the chroma bytes.
  const OwnedBuffer<ByteTap> columns(nullptr, 2 * int64_t{width}, "VImgResize_Bilinear_ROI_opt");
  if (!columns) return resultOf(imageLog.allocationFailure(2 * int64_t{width}));
  ByteTap* pairBytes = columns.get() + width;
  for (int x = 0; x < width; ++x) {
    columns[x] = tapAt(static_cast<float>(x) * scaleX, luma.width);
    const ByteTap pair = tapAt(static_cast<float>(x / 2) * scaleX, luma.width / 2);
    const int channel = x % 2;
    // Both bytes of a pair share its place and weight. With a scale of 1.5, byte 5 belongs to pair
    // 2, which lands on source pair 3, so it blends bytes 7 and 9.
    pairBytes[x] = {static_cast<uint16_t>(2 * pair.first + channel), static_cast<uint16_t>(2 * pair.second + channel),
                    pair.weight};
  }

  // Rows also go in pairs from the top; with 5 rows the last is left as it was.
  for (int y = top; y < bottom - 1; y += 2) {
    for (int row : {y, y + 1})
      blendRow(luma, tapAt(static_cast<float>(row) * scaleY, luma.height), columns.get(), left, right,
               targetLuma.row(row));
    blendRow(chroma, tapAt(static_cast<float>(y / 2) * scaleY, chroma.height), pairBytes, left, right,
             targetChroma.row(y / 2));
  }
  return kOk;
}
