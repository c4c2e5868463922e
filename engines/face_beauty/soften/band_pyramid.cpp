/*
 * Cuts a part of the frame, with a margin around it, into a pyramid of levels and writes the
 * finished part back. read() fills the finest level from the frame, mirrors what lies outside,
 * reduces it level by level and keeps a copy of each coarser level. update() uses that copy to
 * carry a level's changes to the next finer one, so it has to run from coarse to fine.
 */
#include "engines/face_beauty/soften/band_pyramid.h"

#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/coarse_level.h"

namespace kelo {
namespace {

// Rounds up, so a partly filled last pixel counts: 1081 at level 3 is (1081 + 7) >> 3 = 136.
int sizeAt(int size, int level) { return (size + (1 << level) - 1) >> level; }

// Of a line that starts at `first` and may reach beyond the source, where it is mirrored.
template <int kStep>
void copyLine(const uint8_t* __restrict source, int size, int first, int count, uint8_t* __restrict line) {
  const auto mirrored = [&](int i) { line[i] = source[kStep * insideBorder(first + i, size, Border::kMirroredTwice)]; };
  // Positions from begin up to end lie inside the source. With first = -3, size = 100 and count =
  // 110 they are 3 to 102, and the rest is mirrored. A line wholly outside gives begin = end.
  const int begin = std::clamp(-first, 0, count), end = std::clamp(size - first, begin, count);
  for (int i = 0; i < begin; ++i) mirrored(i);
  const uint8_t* inside = source + kStep * (first + begin);
  uint8_t* out = line + begin;
  for (int i = 0; i < end - begin; ++i) out[i] = inside[kStep * i];
  for (int i = end; i < count; ++i) mirrored(i);
}

Plane pixelsInFrame(const LevelWindow& window) {
  // Only the width is cut, so the part's rows must all lie in the frame.
  const int width = std::min(window.pixels.width, window.frameWidth - window.left);
  return window.pixels.part(0, 0, width, window.pixels.height);
}

}  // namespace

int BandPlace::blockWidth(int level) const { return sizeAt(widthOf(rect) + 2 * margin(), level); }
int BandPlace::blockHeight(int level) const { return sizeAt(heightOf(rect) + 2 * margin(), level); }

LevelWindow BandPlace::window(int level) const {
  return {.pixels = {nullptr, sizeAt(widthOf(rect), level), sizeAt(heightOf(rect), level), 0},
          .left = rect.left >> level,
          .top = rect.top >> level,
          .frameWidth = sizeAt(frameWidth, level),
          .frameHeight = sizeAt(frameHeight, level),
          .margin = margin() >> level};
}

LevelWindow BandPlace::window(int level, LevelWindow window, const Plane& block) const {
  // The column is the margin whatever window.left says, so a window must start at its band's left
  // edge, though it may start further down.
  window.pixels = block.part(window.margin, firstRow(level, window), window.pixels.width, window.pixels.height);
  return window;
}

int BandPlace::firstRow(int level, const LevelWindow& window) const {
  return window.margin + window.top - (rect.top >> level);
}

int BandPlace::changingColumns(int level) const {
  const LevelWindow own = window(level);
  // On level 0 with a frame 1000 wide and a margin of 56, a part 256 wide at 768 gives 56 +
  // max(232, 256) = 312 of 368 columns, so the right margin stays out. At 0 the sum of 1056 is
  // capped to the block's 368.
  return std::min(own.margin + std::max(own.frameWidth - own.left, own.pixels.width), blockWidth(level));
}

void readBlock(const BandPlace& place, ConstPlane frame, int step, int first, const Plane& block) {
  const int margin = place.margin() >> first, left = (place.rect.left >> first) - margin,
            top = (place.rect.top >> first) - margin;
  const auto copy = step == 1 ? copyLine<1> : copyLine<2>;
  for (int y = 0; y < block.height; ++y) {
    const int row = insideBorder(top + y, frame.height, Border::kMirroredTwice);
    copy(frame.row(row), frame.width / step, left, block.width, block.row(y));
  }
}

void writeLuma(const LevelWindow& luma, const VImage& frame) {
  const Plane pixels = pixelsInFrame(luma);
  copyPlane<uint8_t>(pixels, plane(frame, 0).part(luma.left, luma.top, pixels.width, pixels.height));
}

void writeChroma(const LevelWindow& u, const LevelWindow& v, const VImage& frame) {
  const Plane pixels = pixelsInFrame(u),
              pairs = plane(frame, 1).part(2 * u.left, u.top, 2 * pixels.width, pixels.height);
  for (int y = 0; y < pairs.height; ++y) {
    uint8_t* __restrict row = pairs.row(y);
    const uint8_t *us = pixels.row(y), *vs = v.pixels.row(y);
    for (int x = 0, width = pixels.width; x < width; ++x) row[2 * x] = vs[x], row[2 * x + 1] = us[x];
  }
}

Status BandPyramid::read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first) {
  place_ = place;
  for (int i = first; i < place.levels; ++i) {
    const int width = place.blockWidth(i), height = place.blockHeight(i);
    Status status = levels_[i].create(pool, width, height);
    // The finest level needs no copy, since no finer one takes over its changes.
    if (status.ok() && i > first) status = before_[i].create(pool, width, height);
    KELO_RETURN_IF_ERROR(status);
  }
  readBlock(place, frame, step, first, plane(*levels_[first]));
  for (int i = first + 1; i < place.levels; ++i) {
    const Plane coarse = plane(*levels_[i]);
    for (int y = 0; y < coarse.height; ++y) reduceRow(plane(*levels_[i - 1]), y, 0, coarse.width, coarse.row(y));
    copyPlane<uint8_t>(coarse, plane(*before_[i]));
  }
  return {};
}

void BandPyramid::update(int level) {
  const auto changing = [this](const OwnedBlock& block, int at) {
    return plane(*block).part(0, 0, place_.changingColumns(at), block->i32Height);
  };
  const Plane fine = changing(levels_[level], level);
  // before_ keeps the level as it was read, so the difference holds both that level's own changes
  // and those it took over itself.
  addChange(changing(before_[level + 1], level + 1), changing(levels_[level + 1], level + 1), fine, 0, fine.height);
}

}  // namespace kelo
