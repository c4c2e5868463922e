#pragma once

#include "imagelib/base/plane.h"

namespace kelo {

// Levels are 0 to 100 and change nothing at 50. Above it the frame's luma is stretched to its ends.
struct Contrast {
  int backgroundLevel, skinLevel;
  uint8_t shadow, highlight;  // ends of the frame's luma
};

// Changes a row of values. Weights are 255 on skin; null: there is none.
void adjustContrast(const Contrast& contrast, const uint8_t* weights, int width, float* values);

}  // namespace kelo
