/*
 * Takes the maximum over a square window in two passes: along the rows into a temporary block,
 * then down its columns into the target. The source isn't read once the target is written, which
 * lets both be the same memory. The work per sample grows with the radius, not with its square.
 */
#include "imagelib/masks/dilate.h"

#include <algorithm>

#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "imagelib/base/saturate.h"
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
    // Both calls read the source, not the growing maxima, which would spread beyond the radius.
    // For radius 1, 0 9 0 0 becomes 9 9 0 0 and then 9 9 9 0.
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
  // Larger distances reach no further samples. The limits also keep the counts in dilateRow
  // positive and y + above + 1 from overflowing.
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

int64_t VBlkDilate(void* pool, const VBLK* source, VBLK* destination, int64_t radius) {
  if (!source || !destination || !source->pu8Data || !destination->pu8Data ||
      source->i32Width != destination->i32Width || source->i32Height != destination->i32Height || radius < 1)
    return kInvalidValue;
  // A radius too large for an int is cut to the largest int, which dilate then limits to the
  // block's size.
  return resultOf(dilate(pool, plane(*source), plane(*destination), saturate<int>(radius)));
}
