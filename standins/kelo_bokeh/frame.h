// Between a frame's samples and the light behind them.
#pragma once

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// Frames with luma in a plane of its own: gray, or with chroma for 2 x 2 pixels.
bool isServed(const VImage& frame);

// Rows at half the frame's size; each pixel fills its place.
Field lightOf(const VImage& frame, int first, int end);

// Lays what is out of focus over the sharp frame: rows of light at half its size, of which the last channel says how
// much shows. The rows beside them have to be there too. `grain` is how strong the noise is, as a share of white.
void develop(const VImage& frame, const Field& view, int first, int end, float grain, const VImage& out);

}  // namespace kelo::bokeh
