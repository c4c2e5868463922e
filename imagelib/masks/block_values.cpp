/*
 * Small independent operations on samples: copying one channel out of an image, building
 * summed-area tables, mapping through a table and finding the maximum. The summing and mapping
 * functions rely on their caller for valid pointers and enough room.
 */
#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/base/summed_area.h"
#include "kelo/color.h"
#include "kelo/masks.h"

using namespace kelo;

int64_t VBlkExtractOneChanel(const VImage* image, VBLK* block, int64_t channel) {
  if (!image || !block || !image->ppu8Plane[0] || !block->pu8Data) return kNullArgument;
  // The range is checked before the channel is cast to unsigned, where a negative one would become
  // huge.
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
  // Two kinds of samples alternate, so the second table starts one byte later. This moves a local
  // copy, not the caller's block.
  ++pairs.data;
  sumArea<2>(pairs, second, stride);
  return kOk;
}

int64_t VBlkLUT_I8(VBLK* block, const uint8_t* table) {
  const Plane samples = plane(*block);
  for (int y = 0; y < samples.height; ++y) {
    uint8_t* row = samples.row(y);
    // Adding 128 to the signed value turns -128 to 127 into 0 to 255, so byte 0x80 reads entry 0
    // and byte 0 reads entry 128.
    for (int x = 0; x < samples.width; ++x) row[x] = table[128 + static_cast<int8_t>(row[x])];
  }
  return kOk;
}

// A missing or empty block gives 0, the same as a block of zeros.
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
