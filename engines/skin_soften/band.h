#pragma once

#include "engines/skin_soften/band_pyramid.h"
#include "engines/skin_soften/colour/soften_colors.h"

namespace kelo {

// A band of a frame's rows on its way through the soften. Bands work side by side, each with a margin of its
// neighbours' rows.
class SoftenBand {
 public:
  // Reads the frame, which must stay as it is until all bands have done so.
  Status soften(const SoftenFrame& frame, const SoftenColors& colors, int top, int bottom);
  // Puts the result into the frame.
  void write(const VImage& image) const;

 private:
  Status evenLight(const SoftenFrame& frame, int level);
  Status processColors(const SoftenFrame& frame, const SoftenColors& colors, int level);
  Status filter(const SoftenFrame& frame, int level);

  BandPlace place_ = {};
  bool hasChroma_ = false;
  BandPyramid luma_, u_, v_;
};

}  // namespace kelo
