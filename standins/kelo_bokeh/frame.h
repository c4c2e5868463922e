// Between a frame's samples and the light behind them.
#pragma once

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// Frames with luma in a plane of its own: gray, or with chroma for 2 x 2 pixels.
bool isServed(const VImage& frame);

// At half the frame's size; each pixel fills its place.
Field lightOf(const VImage& frame, Threads threads);

// Lays what is out of focus over the sharp frame. `view` is light at half the size, and how much of it shows; `grain`
// is how strong its noise is, as a share of white. The output may be the frame itself.
void develop(const VImage& frame, Field view, float grain, const VImage& out, Threads threads);

}  // namespace kelo::bokeh
