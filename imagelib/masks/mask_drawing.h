#pragma once

#include <optional>

#include "imagelib/base/plane.h"

namespace kelo {

// Fills the 4-connected region of `regionValue` around a place and returns how many samples that took; nothing when
// memory ran out. Both planes have one size and may be one.
std::optional<int64_t> fillRegion(void* pool, ConstPlane source, Plane target, int x, int y, uint8_t regionValue,
                                  uint8_t fillValue);

}  // namespace kelo
