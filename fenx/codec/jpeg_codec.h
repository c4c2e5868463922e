// Old depth packets keep their masks as JPEG files.
#pragma once

#include <cstdint>
#include <span>

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

// The luma of a file of the same size. kUnsupported without the JPEG library, which is opened for each call.
Status jpegDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray);

}  // namespace kelo
