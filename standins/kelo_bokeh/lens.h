// What a lens makes of light: each point becomes a disc, the larger the farther it is from the focus.
//
// Light has four channels: red, green and blue, multiplied by the share of the pixel that they fill, and that share.
#pragma once

#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// One radius for all, in pixels. Beyond its edges the picture goes on as it is inside.
Field blurred(const Field& light, float radius, Threads threads);

// A radius for each pixel. What is sharper than its surroundings doesn't spill into them, and gaps in the light are
// filled from around them; the colours aren't multiplied any more.
Field blurred(const Field& light, const Field& radii, Threads threads);

}  // namespace kelo::bokeh
