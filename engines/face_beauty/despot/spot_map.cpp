#include "engines/face_beauty/despot/spot_map.h"

#include <vector>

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
void subtractFromMean(ConstPlane source, Plane difference) {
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
  for (int y = 0; y < 2 * kRadius; ++y) addRow(y);
  for (int y = kRadius; y < source.height - kRadius; ++y) {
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

Status enlarge(void* pool, ConstPlane coarse, OwnedBlock& fine) {
  KELO_RETURN_IF_ERROR(fine.create(pool, 2 * coarse.width, 2 * coarse.height));
  for (int y = 0; y < fine->i32Height; ++y) expandRow(coarse, y, 0, fine->i32Width, plane(*fine).row(y));
  return {};
}

Status halve(void* pool, ConstPlane face, OwnedBlock& half) {
  KELO_RETURN_IF_ERROR(half.create(pool, face.width / 2, face.height / 2));
  for (int y = 0; y < half->i32Height; ++y) reduceRow(face, y, 0, half->i32Width, plane(*half).row(y));
  return {};
}

Status findSpots(void* pool, ConstPlane face, OwnedBlock& map) {
  KELO_RETURN_IF_ERROR(map.create(pool, face.width, face.height));
  BoxFilterDiffData(face, kRadius, plane(*map));
  return {};
}

// The spots of a coarser class, on the face at half its size.
Status findInHalf(void* pool, ConstPlane half, int spotClass, OwnedBlock& map) {
  if (spotClass == 1) return findSpots(pool, half, map);
  OwnedBlock quarter, coarse;
  Status status = halve(pool, half, quarter);
  if (status.ok()) status = findSpots(pool, plane(*quarter), coarse);
  return status.ok() ? enlarge(pool, plane(*coarse), map) : status;
}

}  // namespace

void BoxFilterDiffData(ConstPlane source, int radius, Plane difference) {
  const int right = difference.width - radius;
  if (source.height <= 2 * radius || source.width <= 2 * radius) return fillPlane(difference, 0);
  fillPlane(difference.rows(0, radius), 0);
  fillPlane(difference.rows(difference.height - radius, difference.height), 0);
  fillPlane(difference.part(0, 0, radius, difference.height), 0);
  fillPlane(difference.part(right, 0, radius, difference.height), 0);
  radius == 3 ? subtractFromMean<3>(source, difference) : subtractFromMean<4>(source, difference);
}

Status generateSpotMap(void* pool, ConstPlane face, int spotClass, OwnedBlock& map) {
  if (spotClass == 0) return findSpots(pool, face, map);
  OwnedBlock half, coarse;
  Status status = halve(pool, face, half);
  if (status.ok()) status = findInHalf(pool, plane(*half), spotClass, coarse);
  return status.ok() ? enlarge(pool, plane(*coarse), map) : status;
}

Status generateSpotMap_opt(void* pool, ConstPlane face, OwnedBlock& map) {
  OwnedBlock halfFace, smaller, wider;
  Status status = halve(pool, face, halfFace);
  if (status.ok()) status = findInHalf(pool, plane(*halfFace), 1, smaller);
  if (status.ok()) status = findInHalf(pool, plane(*halfFace), 2, wider);
  KELO_RETURN_IF_ERROR(status);
  const Plane sum = plane(*smaller), added = plane(*wider);
  for (int y = 0; y < sum.height; ++y)
    for (int x = 0; x < sum.width; ++x)
      sum.row(y)[x] = static_cast<uint8_t>(std::min(2 * sum.row(y)[x] + added.row(y)[x], 255));
  return enlarge(pool, sum, map);
}

}  // namespace kelo
