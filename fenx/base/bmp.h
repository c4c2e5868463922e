// BMP files of colour, gray and 16-bit gray images.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kelo/image.h"

namespace oqe {

bool fitsBmp(uint32_t format);

// The whole file. The image's format fits, and it has all its pixels.
std::vector<uint8_t> writeBmp(const VImage& image);

// False, and the image unchanged, unless the file holds an image of the same size and depth.
bool readBmp(std::span<const uint8_t> file, const VImage& image);

}  // namespace oqe
