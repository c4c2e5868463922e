/*
 * Blends two colour tables entry by entry, with weights that add up to 50.
 */
#include "engines/face_beauty/common/color_tables.h"

#include <algorithm>

namespace kelo {

ColorTable mixTables(const ColorTable& mild, const ColorTable& strong, int level) {
  // Level 60 gives 10, so entries of 50 and 100 mix to 60.
  const int more = std::clamp(level - 50, 0, 50);
  ColorTable mixed;
  for (size_t i = 0; i < mixed.size(); ++i)
    mixed[i] = static_cast<uint8_t>(((50 - more) * mild[i] + more * strong[i]) / 50);
  return mixed;
}

}  // namespace kelo
