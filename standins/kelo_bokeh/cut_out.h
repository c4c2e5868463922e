// Cuts people out along the edges that the picture shows. The masks that come with a photo only tell roughly where they
// are.
#pragma once

#include <span>

#include "kelo/image.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

struct PersonFace {
  VRECT box;     // pixels of a picture of twice the light's size
  int32_t roll;  // degrees that it must be turned clockwise to have the face upright
};

// The share of people in each pixel of the light, given a mask of any size that is 1 on them.
Field cutOut(const Field& light, const Field& mask, std::span<const PersonFace> faces, Threads threads);

}  // namespace kelo::bokeh
