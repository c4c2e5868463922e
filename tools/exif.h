// What a camera notes in a JPEG file beside the picture.
#pragma once

#include <cstdint>
#include <span>

namespace kelo {

// Which way up the stored picture is to be shown: 1 as it is, 2 to 8 turned or mirrored.
int exifOrientation(std::span<const uint8_t> jpeg);

}  // namespace kelo
