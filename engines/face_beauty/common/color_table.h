// Colour tables for parts of a face.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

inline constexpr int kTableNodes = 17;  // in each direction, 16 values apart

// The colour in the place of each (blue, green, red) node, red fastest, as three bytes B, G and R.
using ColorTable = std::array<uint8_t, 3 * kTableNodes * kTableNodes * kTableNodes>;

// For a level from 1 to 100: the mild table up to 50, then more and more of the strong one.
ColorTable mixTables(const ColorTable& mild, const ColorTable& strong, int level);

// Sends an NV21 image through the table and leaves its fine detail alone: only colours over 4 x 4 pixels change. Its
// sides are multiples of 4.
Status eyeBrighten_colorAdjust_neon(void* pool, const ColorTable& table, VImage& image);

}  // namespace kelo
