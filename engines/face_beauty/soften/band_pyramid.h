#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "engines/face_beauty/soften/common/soften_frame.h"
#include "imagelib/filters/pyramid.h"

namespace kelo {

// A part of the frame that is worked on alone, and how many pyramid levels it is taken to. Its left and top edges are
// pixels of the coarsest level too, and it may reach beyond the frame's right edge.
struct BandPlace {
  VRECT rect;
  int frameWidth, frameHeight;
  int levels;

  // How far the pyramid reaches around the part.
  int margin() const { return 7 << levels; }
  // The size of a level with its margin.
  int blockWidth(int level) const;
  int blockHeight(int level) const;
  // The part itself on a level, without its pixels.
  LevelWindow window(int level) const;
  // A window on a level with its pixels in that level's block.
  LevelWindow window(int level, LevelWindow window, const Plane& block) const;
  int firstRow(int level, const LevelWindow& window) const;  // in the block
  // Of a level's block, up to the frame's right edge. What the part has beyond it changes along, or the edge would keep
  // a rim.
  int changingColumns(int level) const;
};

// Fills the block of level `first` from a plane of the frame in that level's size, whose samples lie `step` bytes
// apart, 1 or 2. Beyond the frame it is mirrored.
void readBlock(const BandPlace& place, ConstPlane frame, int step, int first, const Plane& block);

// Put what a part has of its frame back into it.
void writeLuma(const LevelWindow& luma, const VImage& frame);
void writeChroma(const LevelWindow& u, const LevelWindow& v, const VImage& frame);

// A window on a level and the next coarser level, before either has changed.
struct DetailLevel {
  LevelWindow window;
  int firstRow;       // of the window, in its level's block
  ConstPlane coarse;  // with its margin

  // Replaces the level's own detail, what it has beyond the coarser one: change(detail, column, row) returns the new
  // one.
  template <class Change>
  void changeDetail(Change&& change) const {
    const Plane& pixels = window.pixels;
    const int margin = window.margin;
    std::vector<uint8_t> line(pixels.width);
    for (int y = 0; y < pixels.height; ++y) {
      expandRow(coarse, firstRow + y, margin, margin + pixels.width, line.data());
      uint8_t* row = pixels.row(y);
      for (int x = 0; x < pixels.width; ++x)
        row[x] = static_cast<uint8_t>(std::clamp(line[x] + change(row[x] - line[x], x, y), 0, 255));
    }
  }
};

// One plane of a band at each size from the finest level to the coarsest. What changes on a level changes all finer
// ones along, and their own detail stays on top.
class BandPyramid {
 public:
  // The plane is the frame's, as readBlock() takes it.
  Status read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first);

  // The band's own pixels on a level, or another window's.
  LevelWindow window(int level) const { return window(level, place_.window(level)); }
  LevelWindow window(int level, const LevelWindow& where) const { return place_.window(level, where, block(level)); }
  // These with their margin.
  Plane block(int level) const { return plane(*levels_[level]); }
  // Takes over to a level what has changed on the next coarser one.
  void update(int level);
  // Only before anything has changed.
  DetailLevel detail(int level, const LevelWindow& where) const {
    return {window(level, where), place_.firstRow(level, where), plane(*levels_[level + 1])};
  }

 private:
  BandPlace place_ = {};
  std::array<OwnedBlock, kMaxPyramidLevels> levels_, before_;
};

}  // namespace kelo
