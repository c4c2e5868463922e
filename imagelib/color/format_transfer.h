#pragma once

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

// Writes an image's pixels in the target's format, which may be the same. kUnsupported, with the target as it was,
// where there is no way from one to the other.
Status convertImage(const VImage& source, const VImage& target);

}  // namespace kelo
