// Colour tables for parts of a picture.
#pragma once

#include <array>
#include <cstdint>

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

inline constexpr int kTableNodes = 17;  // in each direction, 16 values apart

// The colour in the place of each (blue, green, red) node, red fastest, as three bytes B, G and R.
using ColorTable = std::array<uint8_t, 3 * kTableNodes * kTableNodes * kTableNodes>;

// Sends an NV21 image with even sides through the table and leaves its fine detail alone: only colours over 4 x 4
// pixels change.
Status applyColorTable(void* pool, const ColorTable& table, const VImage& image);

}  // namespace kelo
