// Lamps and reflections that a lens would show as bright discs. They shine far brighter than a photo can tell.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

struct BrightSpot {
  int32_t x, y, radius;  // pixels of the photo
};

struct BrightSpots {
  std::vector<BrightSpot> spots;
  std::vector<uint8_t> mask;  // a quarter of the picture's size, 255 on the spots
  int width = 0, height = 0;  // of the mask
};

// Small places in the picture whose samples reach the threshold. The photo may have another size.
BrightSpots findBrightSpots(const VImage& picture, int threshold, int photoWidth, int photoHeight);

// Gives the spots the light that their discs need to be bright. `light` and `radii` have half the photo's size.
void shine(std::span<const BrightSpot> spots, const Field& radii, Field& light);

}  // namespace kelo::bokeh
