// What a lens makes of light: each point becomes a disc, the larger the farther it is from the focus.
//
// Light has four channels: red, green and blue, multiplied by the share of the pixel that they fill, and that share.
#pragma once

#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// Some rows with one radius for all, in pixels. Beyond its edges the picture goes on as it is inside.
Field blurred(const Field& light, float radius, int first, int end);

// A radius for each pixel. What is sharper than its surroundings doesn't spill into them, and gaps in the light are
// filled from around them; the colours aren't multiplied any more.
class Lens {
 public:
  static constexpr int kReach = 12;  // the largest disc's radius that half the light is too coarse for

  // Takes light and radii at half the size.
  Lens(Field halfLight, Field halfRadii, Threads threads);

  // The rows that are in `shown`, which is 0 where nobody sees them. Light and radii have to reach beyond them.
  Field blurred(const Field& light, const Field& radii, const Field& shown) const;

 private:
  struct LargeDiscs {
    float radius;
    Field means;
  };
  std::vector<LargeDiscs> large_;
};

}  // namespace kelo::bokeh
