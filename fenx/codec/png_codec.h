// Gray pictures as PNG files in memory. libpng is opened for each call, which fails without it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// Takes the place of what `file` held.
Status pngEncodingToMemory(const ConstPlane& gray, std::vector<uint8_t>& file);

// Writes what the file and `gray` both cover; the rest stays as it is. The signature is taken for granted.
// kUnsupported for anything but 8-bit gray.
Status pngDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray);

}  // namespace kelo
