#pragma once

namespace kelo {

// Rounded, for values up to 255 * 255: what two bytes give that each stand for a share.
constexpr int divideBy255(int value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

}  // namespace kelo
