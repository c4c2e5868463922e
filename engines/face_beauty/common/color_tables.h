// Colour tables for parts of a face, made from a formula.
#pragma once

#include "imagelib/color/color_model.h"
#include "imagelib/filters/color_table.h"

namespace kelo {

// The table of colorAt(b, g, r), which gets each node's colour and returns a Bgr.
template <class ColorAt>
ColorTable tableOf(ColorAt&& colorAt) {
  constexpr int kLast = 256, kStep = kLast / (kTableNodes - 1);
  ColorTable table;
  uint8_t* entry = table.data();
  for (int b = 0; b <= kLast; b += kStep)
    for (int g = 0; g <= kLast; g += kStep)
      for (int r = 0; r <= kLast; r += kStep) {
        const Bgr color = colorAt(b, g, r);
        for (const float value : {color.b, color.g, color.r}) *entry++ = toByte(value);
      }
  return table;
}

// For a level from 1 to 100: the mild table up to 50, then more and more of the strong one.
ColorTable mixTables(const ColorTable& mild, const ColorTable& strong, int level);

}  // namespace kelo
