#pragma once

#include "imagelib/filters/color_table.h"

namespace kelo {

// Gives an NV21 image the table's colours, but for its fine detail, as far as the artwork covers it: BGRA and as large
// as the image, full where both blue and alpha are 255. The level goes from 0 to 100.
Status recolor(void* pool, const ColorTable& table, const VImage& artwork, int level, const VImage& image);

}  // namespace kelo
