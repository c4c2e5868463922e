// Conversions that stay inside their target's range, as Arm does by itself and C++ leaves undefined.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <type_traits>
#include <utility>

namespace kelo {

// Truncates toward zero; NaN gives 0.
template <class T, class Float>
requires std::is_floating_point_v<Float>
constexpr T saturate(Float value) {
  using Limits = std::numeric_limits<T>;
  // The upper bound of a wide type isn't a Float itself: rounded up, it is the first value out of range.
  constexpr Float kLow = static_cast<Float>(Limits::min());
  constexpr Float kHigh = static_cast<Float>(Limits::max());
  if (value >= kHigh) return Limits::max();
  if (value > kLow) return static_cast<T>(value);
  return value <= kLow ? Limits::min() : T{0};
}

template <class T, class Integer>
requires std::is_integral_v<Integer>
constexpr T saturate(Integer value) {
  static_assert(
      std::in_range<Integer>(std::numeric_limits<T>::min()) && std::in_range<Integer>(std::numeric_limits<T>::max()),
      "the value's type must hold the whole range of the target");
  return static_cast<T>(std::clamp<Integer>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

constexpr uint8_t saturateU8(int value) { return saturate<uint8_t>(value); }

}  // namespace kelo
