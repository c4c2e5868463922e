#include "engines/face_beauty/soften/masks/frame_preview.h"

#include <algorithm>

namespace kelo {
namespace {

struct Range {
  int first, end;  // at least one

  Range(int position, int size, int sourceSize)
      : first(position * sourceSize / size), end(std::max((position + 1) * sourceSize / size, first + 1)) {}
  int count() const { return end - first; }
};

// The mean of samples `kStep` apart.
template <int kStep>
uint8_t meanOf(const Plane& source, int offset, const Range& columns, const Range& rows) {
  uint32_t sum = 0;
  for (int y = rows.first; y < rows.end; ++y) {
    const uint8_t* row = source.row(y) + offset;
    for (int x = columns.first; x < columns.end; ++x) sum += row[kStep * x];
  }
  const uint32_t count = columns.count() * rows.count();
  return static_cast<uint8_t>((sum + count / 2) / count);
}

}  // namespace

Status FramePreview::create(void* pool, Threads threads, const VImage& frame, int width, int height) {
  for (OwnedBlock* block : {&luma_, &u_, &v_}) KELO_RETURN_IF_ERROR(block->create(pool, width, height));
  const Plane lumas = plane(frame, 0), chromas = plane(frame, 1);
  parallelRows(threads, height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const Range rows(y, height, lumas.height), chromaRows(y, height, chromas.height);
      for (int x = 0; x < width; ++x) {
        const Range columns(x, width, chromas.width / 2);
        luma().row(y)[x] = meanOf<1>(lumas, 0, Range(x, width, lumas.width), rows);
        v().row(y)[x] = meanOf<2>(chromas, 0, columns, chromaRows);
        u().row(y)[x] = meanOf<2>(chromas, 1, columns, chromaRows);
      }
    }
  });
  return {};
}

}  // namespace kelo
