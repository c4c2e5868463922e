// Nearest-neighbour resampling: whole pixels are picked by an index for each column and a row for each row.
#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/base/plane.h"

namespace kelo {

struct BytePair {  // a chroma pair of NV12 and NV21
  uint8_t first, second;
};
struct BytePixel {  // BGR and RGB
  uint8_t channels[3];
};
struct WordPair {  // a chroma pair of P010
  uint16_t first, second;
};

template <class Pixel, class Index>
void gather(const Pixel* source, Pixel* target, const Index* indices, int count) {
  for (int i = 0; i < count; ++i) target[i] = source[indices[i]];
}

// Rows [firstRow, endRow) of the target; rowOf(y) names the source row of a target row. A row that repeats its source
// row is copied from the one above. Pitches count bytes: rows of 3-byte pixels needn't start a whole pixel apart.
template <class Pixel, class Index, class RowOf>
void pickRows(const uint8_t* source, int64_t sourcePitch, uint8_t* target, int64_t targetPitch, const Index* columns,
              int width, int firstRow, int endRow, RowOf&& rowOf) {
  int filledFrom = -1;
  for (int y = firstRow; y < endRow; ++y) {
    auto* out = reinterpret_cast<Pixel*>(target + y * targetPitch);
    const int row = rowOf(y);
    if (row == filledFrom)
      std::copy_n(reinterpret_cast<const Pixel*>(target + (y - 1) * targetPitch), width, out);
    else
      gather(reinterpret_cast<const Pixel*>(source + row * sourcePitch), out, columns, width);
    filledFrom = row;
  }
}

}  // namespace kelo
