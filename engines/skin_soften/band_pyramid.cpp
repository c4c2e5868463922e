/*
 * Builds the pyramid of one plane of a band, with a margin around it, and carries changes from
 * coarse levels to finer ones. read() also keeps a copy of each coarser level as it was. update()
 * compares a level with that copy and adds the difference to the next finer one, so it has to be
 * called from coarse to fine and once for each level.
 */
#include "engines/skin_soften/band_pyramid.h"

#include "imagelib/base/saturate.h"
#include "imagelib/filters/box_sums.h"

namespace kelo {
namespace {

// Rounds up, so that no pixel is lost at the edge: 5 pixels make 3 on level 1 and 2 on level 2.
int sizeAt(int size, int level) { return (size + (1 << level) - 1) >> level; }

// Of a line that starts at `first` and may reach beyond the source, where it is mirrored.
void copyLine(const uint8_t* source, int size, int step, int first, int count, uint8_t* line) {
  const auto mirrored = [&](int i) { line[i] = source[step * insideBorder(first + i, size, Border::kMirroredTwice)]; };
  // Only the ends need the costly mirroring. For a source of 100 samples, a line of 20 that starts
  // at 90 copies 10 and mirrors 10.
  const int begin = std::clamp(-first, 0, count), end = std::clamp(size - first, begin, count);
  for (int i = 0; i < begin; ++i) mirrored(i);
  for (int i = begin; i < end; ++i) line[i] = source[step * (first + i)];
  for (int i = end; i < count; ++i) mirrored(i);
}

}  // namespace

Status BandPyramid::read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first) {
  place_ = place;
  const auto& [left, top, right, bottom] = place.rect;
  for (int i = first; i < place.levels; ++i) {
    const int width = sizeAt(right - left + 2 * place.margin(), i),
              height = sizeAt(bottom - top + 2 * place.margin(), i);
    Status status = levels_[i].create(pool, width, height);
    // The first level needs no copy, as there is no finer one to pass its changes to.
    if (status.ok() && i > first) status = before_[i].create(pool, width, height);
    if (!status.ok()) return status;
  }

  const Plane band = plane(*levels_[first]);
  // The margin is 7 shifted by the number of levels, so it halves evenly: with 4 levels it is 112
  // on level 0 and still 14 on level 3.
  const int margin = place.margin() >> first;
  for (int y = 0; y < band.height; ++y) {
    const int row = insideBorder((top >> first) - margin + y, frame.height, Border::kMirroredTwice);
    copyLine(frame.row(row), frame.width / step, step, (left >> first) - margin, band.width, band.row(y));
  }
  for (int i = first + 1; i < place.levels; ++i) {
    const Plane coarse = plane(*levels_[i]);
    for (int y = 0; y < coarse.height; ++y) reduceRow(plane(*levels_[i - 1]), y, 0, coarse.width, coarse.row(y));
    // Taken before anything changes, so that changed details count as a difference too.
    copyPlane<uint8_t>(coarse, plane(*before_[i]));
  }
  return {};
}

void BandPyramid::update(int level) {
  const ConstPlane before = plane(*before_[level + 1]), after = plane(*levels_[level + 1]);
  const Plane fine = plane(*levels_[level]);
  // Rows whose coarse neighbours are as before are skipped, which saves expanding them. The last
  // fine row may ask for a row below the coarse plane, hence the limit.
  const auto hasChanged = [&](int row) {
    row = std::min(row, after.height - 1);
    return !std::equal(after.row(row), after.row(row) + after.width, before.row(row));
  };
  std::vector<uint8_t> lines(size_t{2} * fine.width);
  uint8_t *from = lines.data(), *to = from + fine.width;
  for (int y = 0; y < fine.height; ++y) {
    if (!hasChanged(y / 2) && !hasChanged((y + 1) / 2)) continue;
    expandRow(before, y, 0, fine.width, from);
    expandRow(after, y, 0, fine.width, to);
    uint8_t* __restrict row = fine.row(y);
    // Adds only what the change made of the expanded pixel, so the fine detail stays: 130 becomes
    // 122 when 120 below it turned into 112.
    for (int x = 0; x < fine.width; ++x) row[x] = saturateU8(row[x] + to[x] - from[x]);
  }
}

LevelWindow BandPyramid::window(int level) const {
  const Plane block = plane(*levels_[level]);
  const int margin = place_.margin() >> level;
  // Leaves out the margin. The corner can be shifted without a remainder because the band starts
  // on a pixel of the coarsest level.
  return {.pixels = block.part(margin, margin, block.width - 2 * margin, block.height - 2 * margin),
          .left = place_.rect.left >> level,
          .top = place_.rect.top >> level,
          .frameWidth = sizeAt(place_.frameWidth, level),
          .frameHeight = sizeAt(place_.frameHeight, level),
          .margin = margin};
}

}  // namespace kelo
