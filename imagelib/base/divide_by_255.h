#pragma once

#include <cstdint>

namespace kelo {

// Rounded, for values up to 255 * 255: what two bytes give that each stand for a share.
constexpr int divideBy255(int value) {
  const auto raised = static_cast<uint16_t>(value + 128);  // of 16 bits a vector holds more
  return (raised + (raised >> 8)) >> 8;
}

}  // namespace kelo
