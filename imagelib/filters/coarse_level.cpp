/*
 * Carries a change made on a half-size copy back into the full-size plane. Creating a level halves
 * the plane and keeps a second copy of the result; the caller edits the first, and applying
 * expands both and adds their difference to the full plane. Detail lost in the halving therefore
 * stays, because the full plane is never rebuilt from the small one.
 */
#include "imagelib/filters/coarse_level.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "imagelib/base/saturate.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {

Status halvePlane(void* pool, Threads threads, ConstPlane source, OwnedBlock& half) {
  const int width = (source.width + 1) / 2, height = (source.height + 1) / 2;
  KELO_RETURN_IF_ERROR(half.create(pool, width, height));
  parallelRows(threads, height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) reduceRow(source, y, 0, width, plane(*half).row(y));
  });
  return {};
}

void addChange(ConstPlane before, ConstPlane after, Plane source, int first, int end) {
  // The clamp serves even heights: 6 rows have 3 coarse ones, and y = 5 would ask for row 3. Rows
  // that lie between two unchanged coarse rows are skipped and keep their exact bytes.
  const auto hasChanged = [&](int row) {
    row = std::min(row, after.height - 1);
    return std::memcmp(after.row(row), before.row(row), after.width) != 0;
  };
  const int width = source.width;
  std::vector<uint8_t> lines(size_t{2} * width);
  uint8_t *from = lines.data(), *to = from + width;
  for (int y = first; y < end; ++y) {
    if (!hasChanged(y / 2) && !hasChanged((y + 1) / 2)) continue;
    expandRow(before, y, 0, width, from);
    expandRow(after, y, 0, width, to);
    uint8_t* row = source.row(y);
    // The sum is formed as int and clamped once at the end: 250 + 20 - 10 gives 260 and is stored
    // as 255.
    for (int x = 0; x < width; ++x) row[x] = saturateU8(row[x] + to[x] - from[x]);
  }
}

Status CoarseLevel::create(void* pool, ConstPlane source, Threads threads) {
  Status status = halvePlane(pool, threads, source, level_);
  // The size is read from level_, so this must wait until the halving has succeeded.
  if (status.ok()) status = before_.create(pool, level_->i32Width, level_->i32Height);
  KELO_RETURN_IF_ERROR(status);
  copyPlane<uint8_t>(plane(*level_), plane(*before_));
  return {};
}

// before_ stays as it was, so a second call would add the same change again.
void CoarseLevel::applyTo(Plane source, Threads threads) const {
  parallelRows(threads, source.height, 1,
               [&](int first, int end) { addChange(plane(*before_), plane(*level_), source, first, end); });
}

}  // namespace kelo
