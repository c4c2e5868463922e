// The colours of the sample looks, by the names that a phone's template files have.
#pragma once

#include <cstdint>
#include <span>

namespace kelo {

// Colours are written 0xRRGGBB. All but an iris tint what they lie on.
struct MakeupLook {
  const char* name;
  uint32_t lips, blush, shadow, iris;
  bool covers = false;  // lipstick in its own colour, whatever the lips' is
  const char* eyelight = "twoPoints";
};

// The first one suits everybody.
std::span<const MakeupLook> makeupLooks();

}  // namespace kelo
