// Pictures in another size, and pictures and places in another orientation.
#pragma once

#include "fenx/base/rescale.h"
#include "imagelib/base/status.h"

namespace kelo {

// Bilinear, between two pictures of one format. kUnsupported for formats that can't be resized.
Status resizePicture(const VImage& source, const VImage& target);

// A quarter turn or none, and then mirrors.
struct Turn {
  // How a gallery has turned and mirrored a photo. It counts angles against the clock; its mirror exchanges left and
  // right at 0 and 180, top and bottom at 90 and 270, and does nothing at any other value.
  static Turn ofGallery(int32_t angle, int32_t mirror);

  bool isNone() const { return !quarter && !leftRight && !upDown; }
  Turn back() const;
  // Where a place of a picture of this size goes.
  Pixel operator()(Pixel point, int32_t width, int32_t height) const;

  int quarter = 0;  // 1 against the clock, -1 with it
  bool leftRight = false;
  bool upDown = false;
};

// Gray pictures and frames of 8 or 10 bits. kMismatch when the target hasn't the turned picture's format and size.
Status turnPicture(const VImage& source, const Turn& turn, const VImage& target);

}  // namespace kelo
