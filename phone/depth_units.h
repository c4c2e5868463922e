// What the phone's libraries measure depth in. Disparities take 16 bits and are larger where it is nearer; gray depth
// takes 8 and is smaller there.
#pragma once

#include <cstdint>

inline constexpr int kMostDisparity = 2559;

constexpr uint8_t depthOfDisparity(int disparity) {
  return disparity > kMostDisparity ? 0 : static_cast<uint8_t>(255 - disparity / 10);
}
