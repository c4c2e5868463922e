// Connected parts of masks.
#pragma once

#include <cstdint>
#include <vector>

namespace kelo::standins {

// The places of the part that a place belongs to. They are 0 in the mask afterwards.
std::vector<int> takeBlob(std::vector<uint8_t>& mask, int width, int start);

}  // namespace kelo::standins
