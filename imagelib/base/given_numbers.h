// Numbers that come from outside, made fit to calculate with: comparisons and std::clamp let NaN through.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "imagelib/base/plane.h"
#include "imagelib/base/point.h"

namespace kelo {

// No frame is so large, and the engines can calculate with what is nearer.
inline constexpr int32_t kFarthestPlace = 1 << 16;

// Whether something can be there, in a frame or beyond its edge.
inline bool isPlace(PointF at) { return std::abs(at.x) <= kFarthestPlace && std::abs(at.y) <= kFarthestPlace; }

// A place may lie beyond every picture, but still so near that sums of a few fit an integer.
inline int32_t withinReach(int32_t coordinate) {
  constexpr int32_t kMost = 1 << 20;
  return std::clamp(coordinate, -kMost, kMost);
}
inline VRECT withinReach(const VRECT& box) {
  return {withinReach(box.left), withinReach(box.top), withinReach(box.right), withinReach(box.bottom)};
}

// These give 0 for what can't be one.
inline float numberOf(float value) { return std::isfinite(value) ? value : 0; }
inline float angleOf(float degrees) { return std::abs(degrees) <= 360 ? degrees : 0; }
inline float confidenceOf(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }

inline bool areFinite(std::span<const float> numbers) {
  return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
}

}  // namespace kelo
