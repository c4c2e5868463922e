// Cuts people out along the edges that the picture shows, down to soft ones and to single hairs.
#pragma once

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// The share of people in each pixel of the frame's light, given a mask of any size that is 1 on them.
Field cutOut(const VImage& frame, const Field& mask, Threads threads);

}  // namespace kelo::bokeh
