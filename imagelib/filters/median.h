#pragma once

#include <optional>

#include "imagelib/base/plane.h"

namespace kelo {

struct YuvBytes {
  uint8_t y, u, v;
};

// The median of each channel of an NV21 image where the mask is at least 128; nothing where it never is. The mask
// covers the image, whatever its size.
std::optional<YuvBytes> medianColor(const VImage& image, ConstPlane mask);

}  // namespace kelo
