// A line of text in a picture, so that a debug dump tells where it comes from.
#pragma once

#include <cstdint>
#include <string>

#include "imagelib/base/status.h"
#include "kelo/image.h"

struct VPoint {
  int32_t x;
  int32_t y;
};

namespace oqe::ImgOps {

// Writes into the luma of an NV12 or NV21 image, black on bright ground and white on dark, breaking lines at its edge.
// A character is 16 x 32 pixels times the scale. `turned` writes for a reader who turns the picture a quarter
// anticlockwise; the position counts in the turned picture.
kelo::Status drawText(const VImage& image, const std::string& text, VPoint position, int32_t scale, bool turned);

}  // namespace oqe::ImgOps
