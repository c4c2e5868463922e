// Stray light that veils a photo: it lifts dark tones.
#pragma once

#include <array>

#include "imagelib/base/owned.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

// 0 to 127.
struct Flare {
  float strength = 0;
  float red = 0, green = 0, blue = 0;

  Flare operator*(float share) const { return {strength * share, red * share, green * share, blue * share}; }
};

// Of an NV21 frame.
Flare findFlare(const VImage& frame);
// What a colour's channel becomes without so much of it.
const std::array<float, 256>& curveOf(float strength);
// Takes each colour back to where it would be without the veil.
void removeFlare(const Flare& flare, const YuvPlanes& planes);

}  // namespace kelo
