#include "engines/face_beauty/despot/spot_map.h"

#include <vector>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {
namespace {

constexpr int kRadius = 4;  // of the skin around a spot, at the size of its class

// floor(sum / kWindow) for sums over kWindow bytes
template <int kWindow>
uint16_t meanOf(uint16_t sum) {
  constexpr uint32_t kInverse = 65536 / kWindow + 1;
  static_assert(255 * kWindow * (kInverse * kWindow - 65536) < 65536);
  return static_cast<uint16_t>(sum * kInverse >> 16);
}

// Means of rows, then means of those. Both are rounded down, which keeps the noise of even skin below the thresholds.
template <int kRadius>
void subtractFromMean(ConstPlane source, int firstRow, int endRow, Plane difference) {
  constexpr int kWindow = 2 * kRadius + 1;
  const int width = source.width - 2 * kRadius;
  std::vector<uint16_t> memory((kWindow + 1) * size_t(width));
  uint16_t* __restrict columns = memory.data();
  const auto means = [&](int y) { return columns + (1 + y % kWindow) * ptrdiff_t{width}; };
  const auto addRow = [&](int y) {
    const uint8_t* __restrict in = source.row(y);
    uint16_t* __restrict row = means(y);
    for (int x = 0; x < width; ++x) {
      uint16_t sum = 0;
      for (int i = 0; i < kWindow; ++i) sum += in[x + i];
      row[x] = meanOf<kWindow>(sum);
      columns[x] += row[x];
    }
  };
  for (int y = firstRow - kRadius; y < firstRow + kRadius; ++y) addRow(y);
  for (int y = firstRow; y < endRow; ++y) {
    addRow(y + kRadius);
    const uint8_t* __restrict in = source.row(y) + kRadius;
    uint8_t* __restrict out = difference.row(y) + kRadius;
    const uint16_t* __restrict leaving = means(y - kRadius);
    for (int x = 0; x < width; ++x) {
      const int above = meanOf<kWindow>(columns[x]) - in[x];
      out[x] = static_cast<uint8_t>(std::max(above, 0));
      columns[x] -= leaving[x];
    }
  }
}

Plane enlarged(Threads threads, ConstPlane coarse, Plane fine) {
  parallelRows(threads, fine.height, 2, [&](int first, int end) {
    for (int y = first; y < end; ++y) expandRow(coarse, y, 0, fine.width, fine.row(y));
  });
  return fine;
}

// The face at half its size, or at a quarter.
Status halve(void* pool, Threads threads, ConstPlane face, OwnedBlock& half) {
  const Status status = half.create(pool, face.width / 2, face.height / 2);
  KELO_RETURN_IF_ERROR(status);
  const Plane out = plane(*half);
  parallelRows(threads, out.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) reduceRow(face, y, 0, out.width, out.row(y));
  });
  return {};
}

struct CoarseMaps {
  OwnedBlock halfFace, quarterFace, half, quarter, enlargedQuarter;

  Status create(void* pool, Threads threads, ConstPlane face) {
    Status status = halve(pool, threads, face, halfFace);
    if (status.ok()) status = halve(pool, threads, plane(*halfFace), quarterFace);
    if (status.ok()) status = half.create(pool, halfFace->i32Width, halfFace->i32Height);
    if (status.ok()) status = enlargedQuarter.create(pool, halfFace->i32Width, halfFace->i32Height);
    if (status.ok()) status = quarter.create(pool, quarterFace->i32Width, quarterFace->i32Height);
    KELO_RETURN_IF_ERROR(status);
    BoxFilterDiffData(threads, plane(*halfFace), kRadius, plane(*half));
    BoxFilterDiffData(threads, plane(*quarterFace), kRadius, plane(*quarter));
    enlarged(threads, plane(*quarter), plane(*enlargedQuarter));
    return {};
  }
};

}  // namespace

void BoxFilterDiffData(Threads threads, ConstPlane source, int radius, Plane difference) {
  fillPlane(difference, 0);
  const int rows = source.height - 2 * radius;
  if (rows < 1 || source.width <= 2 * radius) return;
  parallelRows(threads, rows, 1, [&](int first, int end) {
    if (radius == 3)
      subtractFromMean<3>(source, first + 3, end + 3, difference);
    else
      subtractFromMean<4>(source, first + 4, end + 4, difference);
  });
}

Status generateSpotMap(void* pool, Threads threads, ConstPlane face, PerClass<OwnedBlock>& maps) {
  KELO_TIME_STAGE(beautyLog, "        preProcess_4th");
  CoarseMaps coarse;
  Status status = coarse.create(pool, threads, face);
  for (OwnedBlock& map : maps)
    if (status.ok()) status = map.create(pool, face.width, face.height);
  KELO_RETURN_IF_ERROR(status);
  BoxFilterDiffData(threads, face, kRadius, plane(*maps[0]));
  enlarged(threads, plane(*coarse.half), plane(*maps[1]));
  enlarged(threads, plane(*coarse.enlargedQuarter), plane(*maps[2]));
  return {};
}

Status generateSpotMap_opt(void* pool, Threads threads, ConstPlane face, OwnedBlock& map) {
  KELO_TIME_STAGE(beautyLog, "        preProcess_3th");
  CoarseMaps coarse;
  Status status = coarse.create(pool, threads, face);
  if (status.ok()) status = map.create(pool, face.width, face.height);
  KELO_RETURN_IF_ERROR(status);
  const Plane half = plane(*coarse.half), quarter = plane(*coarse.enlargedQuarter);
  for (int y = 0; y < half.height; ++y)
    for (int x = 0; x < half.width; ++x)
      half.row(y)[x] = static_cast<uint8_t>(std::min(2 * half.row(y)[x] + quarter.row(y)[x], 255));
  enlarged(threads, half, plane(*map));
  return {};
}

}  // namespace kelo
