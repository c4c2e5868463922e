/*
 * Builds a map of smooth areas by comparing each luma sample with the mean around it. The
 * difference becomes a flatness through a table, a small box spreads it, a second table keeps only
 * clearly flat places, and a wider box softens the result. The plane `flat` carries every stage in
 * turn: means, flatness, then the finished map.
 */
#include "engines/face_beauty/soften/light/flat_areas.h"

#include <array>
#include <cstdlib>

#include "imagelib/filters/box_smooth.h"

namespace kelo {
namespace {

// Of a sample that differs so much from its neighbourhood, and of a place with so many of those.
uint8_t flatnessOf(int difference) {
  // Differences below 16 count as fully flat, 16 gives 223, 29 gives 9 and 30 or more gives 0.
  constexpr int kNoise = 16;
  constexpr uint8_t kFalling[] = {223, 195, 170, 148, 128, 109, 93, 78, 64, 51, 40, 29, 19, 9};
  if (difference < kNoise) return 255;
  return difference < kNoise + static_cast<int>(std::size(kFalling)) ? kFalling[difference - kNoise] : 0;
}
uint8_t clearlyFlat(int flatness) {
  constexpr int kTextured = 226;
  constexpr uint8_t kRising[] = {24,  46,  66,  84,  101, 117, 131, 145, 157, 169,
                                 180, 190, 200, 209, 217, 226, 233, 240, 247, 254};
  // After the 3 by 3 mean, one rough sample among nine flat ones leaves 227, which becomes 46; two
  // leave 198, which becomes 0.
  if (flatness < kTextured) return 0;
  return flatness < kTextured + static_cast<int>(std::size(kRising)) ? kRising[flatness - kTextured] : 255;
}

using Levels = std::array<uint8_t, 256>;

template <class LevelOf>
Levels levelsBy(LevelOf levelOf) {
  Levels levels;
  for (int i = 0; i < 256; ++i) levels[i] = levelOf(i);
  return levels;
}

}  // namespace

Status findFlatAreas(void* pool, const ConstPlane& luma, float sensitivity, const Plane& flat) {
  // Rebuilt on each call since it depends on the sensitivity: at 2, a difference of 8 counts as
  // 16. The second table is fixed and built once.
  const Levels flatness = levelsBy(
      [=](int difference) { return flatnessOf(static_cast<int>(sensitivity * static_cast<float>(difference))); });
  static const Levels clear = levelsBy(clearlyFlat);
  for (int y = 0; y < flat.height; ++y) {
    // The __restrict promises that luma and flat don't overlap, so they need separate memory.
    const uint8_t* __restrict samples = luma.row(y);
    uint8_t* __restrict row = flat.row(y);
    for (int x = 0, width = flat.width; x < width; ++x) row[x] = flatness[std::abs(row[x] - samples[x])];
  }
  KELO_RETURN_IF_ERROR(smoothBox(pool, {}, flat, flat, 1, Quotient::kRounded));
  for (int y = 0; y < flat.height; ++y) {
    uint8_t* __restrict row = flat.row(y);
    for (int x = 0, width = flat.width; x < width; ++x) row[x] = clear[row[x]];
  }
  return smoothBox(pool, {}, flat, flat, 2, Quotient::kRounded);
}
Status findFlatAreas(void* pool, const ConstPlane& luma, const Plane& flat) {
  constexpr int kRadius = 3;
  const Status status = smoothBox(pool, {}, luma, flat, kRadius, Quotient::kRounded);
  return status.ok() ? findFlatAreas(pool, luma, 1, flat) : status;
}

}  // namespace kelo
