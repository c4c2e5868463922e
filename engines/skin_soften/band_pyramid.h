#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "engines/skin_soften/common/soften_frame.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {

// A part of the frame that is worked on alone, and how many pyramid levels it is taken to. Its left and top edges are
// pixels of the coarsest level too.
struct BandPlace {
  VRECT rect;
  int frameWidth, frameHeight;
  int levels;

  // How far the pyramid reaches around the part.
  int margin() const { return 7 << levels; }
};

// One plane of a band at each size from the finest level to the coarsest. What changes on a level changes all finer
// ones along, and their own detail stays on top.
class BandPyramid {
 public:
  // The plane is the frame's, at the size of level `first`; its samples lie `step` bytes apart. Beyond the frame it is
  // mirrored.
  Status read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first);

  // The band's own pixels on a level.
  LevelWindow window(int level) const;
  // These with their margin.
  Plane block(int level) const { return plane(*levels_[level]); }
  // Takes over to a level what has changed on the next coarser one.
  void update(int level);
  // Replaces the level's own detail, what it has beyond the next coarser one: change(detail, column, row) returns the
  // new one. Only before anything has changed.
  template <class Change>
  void changeDetail(int level, Change&& change) {
    const LevelWindow own = window(level);
    const ConstPlane coarse = plane(*levels_[level + 1]);
    std::vector<uint8_t> line(own.pixels.width + own.margin);
    for (int y = 0; y < own.pixels.height; ++y) {
      expandRow(coarse, own.margin + y, own.margin, own.margin + own.pixels.width, line.data());
      uint8_t* row = own.pixels.row(y);
      for (int x = 0; x < own.pixels.width; ++x)
        row[x] = static_cast<uint8_t>(std::clamp(line[x] + change(row[x] - line[x], x, y), 0, 255));
    }
  }

 private:
  BandPlace place_ = {};
  std::array<OwnedBlock, kMaxPyramidLevels> levels_, before_;
};

}  // namespace kelo
