/*
 * Halves a plane and remembers the result, so that applyTo can later add the difference between
 * the changed and the remembered copy to the source. Both copies are enlarged in the same way, row
 * by row, so where nothing changed they cancel out and the source keeps its pixels.
 */
#include "engines/face_beauty/common/coarse_level.h"

#include "imagelib/base/saturate.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// Row y of the block enlarged to twice its size.
void enlargeRow(const VBLK& block, int y, int width, uint8_t* row) {
  VExpandBlock_U8(nullptr, row, 0, 0, width, y, y + 1, block.pu8Data, block.i32Pitch, block.i32Width, block.i32Height);
}

}  // namespace

Status CoarseLevel::create(void* pool, ConstPlane source) {
  // Odd sides are rounded up: 101 pixels give 51, and the last one still has a partner.
  const int width = (source.width + 1) / 2, height = (source.height + 1) / 2;
  Status status = level_.create(pool, width, height);
  if (status.ok()) status = before_.create(pool, width, height);
  if (!status.ok()) return status;
  rows_ = OwnedBuffer<uint8_t>(pool, 2 * int64_t{source.width}, "CoarseLevel");
  if (!rows_) return Cause::kNoMemory;
  VReduceBlock_U8(nullptr, source.data, source.pitch, source.width, source.height, 0, width, 0, height, level_->pu8Data,
                  level_->i32Pitch);
  // Has to happen before the caller gets at the level, since this copy is what changes are
  // measured against.
  copyPlane<uint8_t>(plane(*level_), plane(*before_));
  return {};
}

void CoarseLevel::applyTo(Plane source) const {
  // The two halves of a buffer that belongs to the object, so one object can serve only one call
  // at a time.
  uint8_t *before = rows_.get(), *after = before + source.width;
  for (int y = 0; y < source.height; ++y) {
    enlargeRow(*before_, y, source.width, before);
    enlargeRow(*level_, y, source.width, after);
    uint8_t* row = source.row(y);
    for (int x = 0; x < source.width; ++x) row[x] = saturateU8(row[x] + after[x] - before[x]);
  }
}

}  // namespace kelo
