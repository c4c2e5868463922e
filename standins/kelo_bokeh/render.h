// Blurs a photo by its depth.
#pragma once

#include <vector>

#include "imagelib/threads/parallel.h"
#include "standins/kelo_bokeh/bright_spots.h"

namespace kelo::bokeh {

struct Scene {
  VImage frame = {};
  VImage depth = {};       // gray, smaller where it is nearer, or disparities of 16 bits; of any size, as is the mask
  VImage personMask = {};  // 0 on people
  int32_t focusX = 0, focusY = 0;
  int32_t intensity = 0;   // 0 to 100
  int32_t sharpRange = 0;  // levels of gray depth around the focus that stay sharp
  bool grain = false;      // on what is out of focus, which is smoother than the rest of the photo
  std::vector<BrightSpot> spots;
};

// The output is another image of the frame's format and size.
void render(const Scene& scene, const VImage& out, Threads threads);

}  // namespace kelo::bokeh
