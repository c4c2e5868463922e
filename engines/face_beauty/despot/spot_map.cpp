/*
 * Finds pixels darker than their surroundings at several scales. One sliding window of fixed
 * radius does the work; wider spots are found by halving the face first, so the same window spans
 * twice as many of its pixels per step, and the result is enlarged again on the way back. mapSpots
 * follows this recursion down to a single class, while foldSpots adds up the levels it passes.
 * Planes made on the way belong to the call that made them and go when it returns.
 */
#include "engines/face_beauty/despot/spot_map.h"

#include <vector>

#include "imagelib/filters/coarse_level.h"

namespace kelo {
namespace {

// Rounds means down, which keeps the noise of even skin below the thresholds.
class Mean {
 public:
  // The added 1 keeps exact means from falling one short: for a count of 9, a sum of 1800 gives
  // 200, but 199 without it. A sum of up to 255 per sample still fits into 32 bits after the
  // multiplication.
  explicit Mean(int count) : inverse_((1u << kShift) / static_cast<uint32_t>(count) + 1) {}
  uint16_t operator()(uint16_t sum) const { return static_cast<uint16_t>(sum * inverse_ >> kShift); }

 private:
  static constexpr int kShift = 24;
  const uint32_t inverse_;
};

// Values between those of the coarse map are rounded down, or each spot would grow by its rim.
void enlarge(ConstPlane coarse, Plane fine) {
  // A width of 64 has 31 pairs, and the last two pixels repeat the last coarse one; a width of 65
  // has 32 and one left over.
  const int pairs = (fine.width - 1) / 2;  // that have a further one beside them
  for (int y = 0; y < fine.height; ++y) {
    // On even rows both pointers are the same row, so one formula serves all rows. The clamp is
    // for the last row of an even height.
    const uint8_t *upper = coarse.row(y / 2), *lower = coarse.row(std::min((y + 1) / 2, coarse.height - 1));
    uint8_t* __restrict out = fine.row(y);
    for (int x = 0; x < pairs; ++x) {
      const int here = upper[x] + lower[x], next = upper[x + 1] + lower[x + 1];
      out[2 * x] = static_cast<uint8_t>(here >> 1);
      out[2 * x + 1] = static_cast<uint8_t>((here + next) >> 2);
    }
    std::fill(out + 2 * pairs, out + fine.width, static_cast<uint8_t>((upper[pairs] + lower[pairs]) >> 1));
  }
}

Status findSpots(void* pool, ConstPlane face, int radius, OwnedBlock& map) {
  KELO_RETURN_IF_ERROR(map.create(pool, face.width, face.height));
  findDarkerPixels(face, radius, plane(*map));
  return {};
}

// The spots of a level of the pyramid and, added to them, of all coarser ones.
Status foldSpots(void* pool, ConstPlane face, int level, const DespotParam& param, OwnedBlock& map) {
  KELO_RETURN_IF_ERROR(findSpots(pool, face, param.boxFilterR, map));
  // The coarsest level returns before any weighting.
  if (level + 1 >= param.pyramidLevel) return {};
  OwnedBlock half, coarse, enlarged;
  Status status = halvePlane(pool, {}, face, half);
  if (status.ok()) status = foldSpots(pool, plane(*half), level + 1, param, coarse);
  if (status.ok()) status = enlarged.create(pool, face.width, face.height);
  KELO_RETURN_IF_ERROR(status);
  enlarge(plane(*coarse), plane(*enlarged));
  // With three levels the result is twice level 1 plus level 2, cut off at 255.
  const int weight = level == 1 ? 2 : 1;
  for (int y = 0; y < face.height; ++y) {
    const uint8_t* __restrict added = plane(*enlarged).row(y);
    uint8_t* __restrict sum = plane(*map).row(y);
    for (int x = 0; x < face.width; ++x) sum[x] = static_cast<uint8_t>(std::min(weight * sum[x] + added[x], 255));
  }
  return {};
}

}  // namespace

void findDarkerPixels(ConstPlane source, int radius, Plane difference) {
  // The border and faces smaller than the window keep this 0.
  fillPlane(difference, 0);
  const int window = 2 * radius + 1, width = source.width - 2 * radius;
  if (width <= 0 || source.height < window) return;
  const Mean mean(window);
  // Zeroed, so the sums can start by adding. A mean is at most 255, so the sums fit 16 bits up to
  // a window of 257.
  std::vector<uint16_t> memory((window + 1) * size_t(width));  // means of rows, and their sums
  uint16_t* __restrict columns = memory.data();
  // Rows share window slots in turn, behind the one row of sums.
  const auto means = [&](int y) { return columns + (1 + y % window) * ptrdiff_t{width}; };
  const auto addRow = [&](int y) {
    const uint8_t* __restrict in = source.row(y);
    uint16_t* __restrict row = means(y);
    std::fill_n(row, width, 0);
    for (int i = 0; i < window; ++i)
      for (int x = 0; x < width; ++x) row[x] += in[x + i];
    for (int x = 0; x < width; ++x) {
      row[x] = mean(row[x]);
      columns[x] += row[x];
    }
  };
  // One row short of a window; the loop below adds the missing one before it reads a sum.
  for (int y = 0; y < 2 * radius; ++y) addRow(y);
  for (int y = radius; y < source.height - radius; ++y) {
    addRow(y + radius);
    const uint8_t* __restrict in = source.row(y) + radius;
    uint8_t* __restrict out = difference.row(y) + radius;
    const uint16_t* __restrict leaving = means(y - radius);
    for (int x = 0; x < width; ++x) {
      out[x] = static_cast<uint8_t>(std::max(mean(columns[x]) - in[x], 0));
      // Has to happen before the next row is added, which overwrites this slot: with a radius of
      // 4, row 9 takes the place of row 0.
      columns[x] -= leaving[x];
    }
  }
}

Status mapSpots(void* pool, ConstPlane face, int spotClass, const DespotParam& param, OwnedBlock& map) {
  if (spotClass == 0) return findSpots(pool, face, param.boxFilterR, map);
  // A class beyond the pyramid gets an empty map of full size, so that it can be read like the
  // others.
  if (spotClass >= param.pyramidLevel) {
    KELO_RETURN_IF_ERROR(map.create(pool, face.width, face.height));
    fillPlane(plane(*map), 0);
    return {};
  }
  OwnedBlock half, coarse;
  Status status = halvePlane(pool, {}, face, half);
  if (status.ok()) status = mapSpots(pool, plane(*half), spotClass - 1, param, coarse);
  if (status.ok()) status = map.create(pool, face.width, face.height);
  if (status.ok()) enlarge(plane(*coarse), plane(*map));
  return status;
}

Status mapWiderSpots(void* pool, ConstPlane face, const DespotParam& param, OwnedBlock& map) {
  OwnedBlock half, coarse;
  Status status = halvePlane(pool, {}, face, half);
  if (status.ok()) status = foldSpots(pool, plane(*half), 1, param, coarse);
  if (status.ok()) status = map.create(pool, face.width, face.height);
  if (status.ok()) enlarge(plane(*coarse), plane(*map));
  return status;
}

}  // namespace kelo
