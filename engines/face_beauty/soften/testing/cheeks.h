// Where a face shows its skin: under each eye, at the height of the nose's wings.
#pragma once

#include "imagelib/base/face.h"

namespace kelo::testing {

inline Pixel leftCheek(const auto& points) { return {points[41].x, points[kNoseWings[0]].y}; }
inline Pixel rightCheek(const auto& points) { return {points[kUpperLids[1]].x, points[kNoseWings[0]].y}; }

}  // namespace kelo::testing
