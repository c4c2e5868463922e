// Stray hairs, which masks of people miss.
#pragma once

#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

constexpr int kHair = 130;  // longest side of a picture whose pixels are as wide as hair reaches

// 0 on people and around them, as far as a few pixels of a picture that is reduced to `longest`.
Field awayFrom(const Field& people, int longest, Threads threads);

// Takes the thin things around people for theirs that look like them and stand out from the background.
void addHair(const Field& light, Field& people, Threads threads);

}  // namespace kelo::bokeh
