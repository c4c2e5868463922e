#pragma once

#include <array>

#include "engines/skin_soften/common/soften_frame.h"

namespace kelo {

// A band of a frame's rows on its way through the soften. Bands work side by side on pyramids of their own, each with a
// margin of its neighbours' rows.
class SoftenBand {
 public:
  // How far around a band its pyramid reaches, for this many levels.
  static constexpr int marginOf(int levels) { return 7 << levels; }

  // Reads the frame, which must stay as it is until all bands have done so.
  Status soften(const SoftenFrame& frame, int top, int bottom);
  // Puts the result into the frame.
  void write(const VImage& image) const;

 private:
  Status read(const SoftenFrame& frame);
  Status analyse(const SoftenFrame& frame);
  void fadeBlackHeads(const VBLK& mask, int level);
  Status rebuild(const SoftenFrame& frame, int level);

  // The band's own pixels on a level.
  LevelWindow window(int level) const;

  int top_ = 0, bottom_ = 0, width_ = 0, height_ = 0;  // the last two are the frame's
  int count_ = 0, margin_ = 0;
  std::array<OwnedBlock, kMaxPyramidLevels> levels_;
};

}  // namespace kelo
