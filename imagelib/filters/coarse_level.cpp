#include "imagelib/filters/coarse_level.h"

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

Status CoarseLevel::create(void* pool, ConstPlane source, Threads threads) {
  Status status = halvePlane(pool, threads, source, level_);
  if (status.ok()) status = before_.create(pool, level_->i32Width, level_->i32Height);
  KELO_RETURN_IF_ERROR(status);
  copyPlane<uint8_t>(plane(*level_), plane(*before_));
  return {};
}

void CoarseLevel::applyTo(Plane source, Threads threads) const {
  parallelRows(threads, source.height, 1, [&](int first, int end) {
    std::vector<uint8_t> before(source.width), after(source.width);
    for (int y = first; y < end; ++y) {
      expandRow(plane(*before_), y, 0, source.width, before.data());
      expandRow(plane(*level_), y, 0, source.width, after.data());
      uint8_t* row = source.row(y);
      for (int x = 0; x < source.width; ++x) row[x] = saturateU8(row[x] + after[x] - before[x]);
    }
  });
}

}  // namespace kelo
