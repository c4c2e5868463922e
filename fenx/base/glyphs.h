// A font of 8 x 16 dots: printable ASCII, and a box for what it has no letter for.
#pragma once

#include <cstdint>

namespace oqe {

constexpr int kGlyphWidth = 8;
constexpr int kGlyphHeight = 16;

// The dots of a row, the leftmost in the highest bit.
uint8_t glyphRow(uint8_t character, int row);

}  // namespace oqe
