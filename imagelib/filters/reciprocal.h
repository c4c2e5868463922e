#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

namespace kelo {

// 1 / value as Arm's vector code takes it: an estimate of eight bits and one Newton step. Never above the true value,
// so a quotient that should be whole comes out one lower; desktops do the same to give the same bytes. For normal
// positive values.
inline float steppedReciprocal(float value) {
  const auto bits = std::bit_cast<uint32_t>(value);
  const uint32_t exponent = bits >> 23, significand = 256 + (bits >> 15 & 255);
  const uint32_t quotient = ((1u << 19) / (2 * significand + 1) + 1) / 2;
  const auto estimate = std::bit_cast<float>((253 - exponent) << 23 | (quotient & 255) << 15);
  return estimate * std::fma(-value, estimate, 2.0f);
}

}  // namespace kelo
