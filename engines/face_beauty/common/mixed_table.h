#pragma once

#include "imagelib/filters/color_table.h"

namespace kelo {

// For a level from 1 to 100: the mild table up to 50, then more and more of the strong one.
ColorTable mixTables(const ColorTable& mild, const ColorTable& strong, int level);

}  // namespace kelo
