#pragma once

#include <array>

#include "engines/skin_soften/common/soften_frame.h"

namespace kelo {

// The rows of a band, a margin around them included, and how many pyramid levels they are taken to.
struct BandPlace {
  int top, bottom;
  int frameWidth, frameHeight;
  int levels;

  int margin() const { return 7 << levels; }
};

// One plane of a band as a pyramid of details, from its finest level to the coarsest.
class BandPyramid {
 public:
  // The plane is the frame's, at the size of level `first`; its samples lie `step` bytes apart. Beyond the frame it is
  // mirrored.
  Status read(void* pool, const BandPlace& place, ConstPlane frame, int step, int first);
  // Splits a level into detail and the next level.
  void split(int level);
  // Puts them together again.
  void join(int level);

  // The band's own pixels on a level.
  LevelWindow window(int level) const;

 private:
  BandPlace place_ = {};
  std::array<OwnedBlock, kMaxPyramidLevels> levels_;
};

}  // namespace kelo
