// Guesses what people hide.
#pragma once

#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// The light without its people. `away` is 0 on them and 1 where the light shows the background.
Field backgroundOf(const Field& light, const Field& away, Threads threads);

}  // namespace kelo::bokeh
