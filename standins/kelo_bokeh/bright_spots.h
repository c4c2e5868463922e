// Lamps and reflections that a lens would show as bright discs. They shine far brighter than a photo can tell.
#pragma once

#include <cstdint>
#include <functional>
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

// A spot in light at half the photo's size, and how much brighter it has to be for a bright disc.
struct Lamp {
  int x, y, reach;
  float gain;
};

// Those that become discs; radiusAt(x, y) tells how large. Width and height are those of the light.
std::vector<Lamp> lampsOf(std::span<const BrightSpot> spots, int width, int height,
                          const std::function<float(int x, int y)>& radiusAt);

void shine(std::span<const Lamp> lamps, Field& light);

}  // namespace kelo::bokeh
