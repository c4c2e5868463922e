#include <algorithm>

#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/summed_area.h"
#include "imagelib/masks/dilate.h"
#include "kelo/color.h"
#include "kelo/masks.h"

namespace kelo {
namespace {

void keepLarger(const uint8_t* __restrict source, uint8_t* __restrict largest, int count) {
  for (int i = 0; i < count; ++i) largest[i] = std::max(largest[i], source[i]);
}

// The largest sample up to `radius` columns away, for a whole row.
void dilateRow(const uint8_t* source, uint8_t* target, int width, int radius) {
  std::copy_n(source, width, target);
  for (int distance = 1; distance <= radius; ++distance) {
    keepLarger(source + distance, target, width - distance);
    keepLarger(source, target + distance, width - distance);
  }
}

}  // namespace

Status dilate(void* pool, ConstPlane source, Plane target, int radius) {
  const int width = source.width, height = source.height;
  if (width < 1 || height < 1) return {};
  OwnedBlock memory;
  KELO_RETURN_IF_ERROR(memory.create(pool, width, height));
  const Plane rows = plane(*memory);
  const int aside = std::min(radius, width - 1), above = std::min(radius, height - 1);
  for (int y = 0; y < height; ++y) dilateRow(source.row(y), rows.row(y), width, aside);
  for (int y = 0; y < height; ++y) {
    std::copy_n(rows.row(y), width, target.row(y));
    const int end = std::min(y + above + 1, height);
    for (int near = std::max(y - above, 0); near < end; ++near) keepLarger(rows.row(near), target.row(y), width);
  }
  return {};
}

}  // namespace kelo

using namespace kelo;

int64_t VBlkExtractOneChanel(const VImage* image, VBLK* block, int64_t channel) {
  if (!image || !block || !image->ppu8Plane[0] || !block->pu8Data) return kNullArgument;
  if (image->i32Width != block->i32Width || image->i32Height != block->i32Height || channel < 0 || channel > 2)
    return kInvalidValue;
  const uint32_t format = image->u32PixelArrayFormat;
  if (format != kPixelBGR && format != kPixelRGB) return kFormatMismatch;
  return VImgGetChannel(image, block, static_cast<uint64_t>(channel));
}

int64_t VBlkIntegral(const VBLK* source, uint32_t* table, int64_t stride) {
  sumArea(plane(*source), table, stride);
  return kOk;
}

int64_t VBlkIntegralUV(const VBLK* source, uint32_t* first, uint32_t* second, int64_t stride) {
  ConstPlane pairs = plane(*source);
  sumArea<2>(pairs, first, stride);
  ++pairs.data;
  sumArea<2>(pairs, second, stride);
  return kOk;
}

int64_t VBlkLUT_I8(VBLK* block, const uint8_t* table) {
  const Plane samples = plane(*block);
  for (int y = 0; y < samples.height; ++y) {
    uint8_t* row = samples.row(y);
    for (int x = 0; x < samples.width; ++x) row[x] = table[128 + static_cast<int8_t>(row[x])];
  }
  return kOk;
}

uint32_t VBlkMaxValue(const VBLK* block) {
  if (!block || !block->pu8Data) return 0;
  const ConstPlane samples = plane(*block);
  uint8_t largest = 0;
  for (int y = 0; y < samples.height; ++y) {
    const uint8_t* row = samples.row(y);
    for (int x = 0; x < samples.width; ++x) largest = std::max(largest, row[x]);
  }
  return largest;
}

int64_t VBlkDilate(void* pool, const VBLK* source, VBLK* destination, int64_t radius) {
  if (!source || !destination || !source->pu8Data || !destination->pu8Data ||
      source->i32Width != destination->i32Width || source->i32Height != destination->i32Height || radius < 1)
    return kInvalidValue;
  return resultOf(dilate(pool, plane(*source), plane(*destination), saturate<int>(radius)));
}
