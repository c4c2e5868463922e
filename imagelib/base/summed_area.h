// Sums over any rectangle of a plane in four reads. The sums wrap at 32 bits, which differences of them don't notice.
#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/base/owned.h"
#include "imagelib/base/plane.h"

namespace kelo {

// Fills a table of a row and a column more than the source, whose samples lie `kStep` bytes apart. Entry x of row y is
// the sum of all samples left of column x in the rows above row y.
template <int kStep = 1>
void sumArea(ConstPlane source, uint32_t* table, int64_t pitch) {
  std::fill_n(table, pitch, 0);
  for (int y = 0; y < source.height; ++y) {
    const uint8_t* row = source.row(y);
    const uint32_t* above = table + y * pitch + 1;
    uint32_t* sums = table + (y + 1) * pitch;
    *sums++ = 0;
    uint32_t rowSum = 0;
    for (int x = 0; x < source.width; ++x) {
      rowSum += row[kStep * x];
      sums[x] = above[x] + rowSum;
    }
  }
}

class SummedArea {
 public:
  // False when there is no memory left.
  bool build(void* pool, ConstPlane source, const char* tag) {
    pitch_ = int64_t{source.width} + 1;
    table_ = OwnedBuffer<uint32_t>(pool, pitch_ * (int64_t{source.height} + 1), tag);
    if (!table_) return false;
    sumArea(source, table_.get(), pitch_);
    return true;
  }

  const uint32_t* row(int y) const { return table_.get() + y * pitch_; }

  // The sum over columns [left, right) of rows [top, bottom).
  uint32_t sum(int left, int top, int right, int bottom) const {
    return row(bottom)[right] - row(bottom)[left] - row(top)[right] + row(top)[left];
  }

 private:
  OwnedBuffer<uint32_t> table_;
  int64_t pitch_ = 0;
};

}  // namespace kelo
