// Stray hairs, which masks of people miss.
#pragma once

#include "imagelib/base/plane.h"
#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

constexpr int kMedium = 1000;  // longest side of a picture that may be coarse
constexpr int kHair = 130;     // longest side of a picture whose pixels are as wide as hair reaches

// 0 on people and around them, as far as a few pixels of a picture that is reduced to `longest`.
Field awayFrom(const Field& people, int longest, Threads threads);

// Takes the thin things around people for theirs that look like them and stand out from the background. `medium` is the
// frame's light with at most kMedium pixels a side.
void addHair(const VImage& frame, const Field& medium, Field& people, Threads threads);

}  // namespace kelo::bokeh
