#include "engines/skin_soften/band_pyramid.h"

#include "imagelib/filters/box_sums.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {
namespace {

int sizeAt(int size, int level) { return (size + (1 << level) - 1) >> level; }

}  // namespace

Status BandPyramid::read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first) {
  place_ = place;
  for (int i = first; i < place.levels; ++i) {
    const int width = sizeAt(place.frameWidth + 2 * place.margin(), i);
    const int height = sizeAt(place.bottom - place.top + 2 * place.margin(), i);
    if (const Status status = levels_[i].create(pool, width, height); !status.ok()) return status;
  }

  const Plane band = plane(*levels_[first]);
  const int margin = place.margin() >> first, top = place.top >> first, width = frame.width / step;
  for (int y = 0; y < band.height; ++y) {
    const uint8_t* from = frame.row(insideBorder(top - margin + y, frame.height, Border::kMirroredTwice));
    uint8_t* to = band.row(y) + margin;
    for (int x = 0; x < width; ++x) to[x] = from[step * x];
    for (int x = 1; x <= margin; ++x) to[-x] = to[insideBorder(-x, width, Border::kMirroredTwice)];
    for (int x = width; x < band.width - margin; ++x) to[x] = to[insideBorder(x, width, Border::kMirroredTwice)];
  }
  return {};
}

void BandPyramid::split(int level) {
  constexpr int kUnchanged = 256;
  const Plane detail = plane(*levels_[level]);
  analyse(detail, detail, plane(*levels_[level + 1]), kUnchanged, Expansion::kOneStep);
}

void BandPyramid::join(int level) {
  const Plane detail = plane(*levels_[level]);
  for (int y = 0; y < detail.height; ++y) addExpansion(plane(*levels_[level + 1]), y, 0, detail.width, detail.row(y));
}

LevelWindow BandPyramid::window(int level) const {
  const Plane block = plane(*levels_[level]);
  const int margin = place_.margin() >> level;
  return {.pixels = block.part(margin, margin, block.width - 2 * margin, block.height - 2 * margin),
          .top = sizeAt(place_.top, level),
          .frameWidth = sizeAt(place_.frameWidth, level),
          .frameHeight = sizeAt(place_.frameHeight, level),
          .margin = margin};
}

}  // namespace kelo
