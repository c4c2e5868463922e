// Pixel work on the images of the main interface. kUnsupported for images that an operation doesn't serve.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

// Each sample becomes `above` where it is above the limit, and `otherwise` elsewhere.
Status threshold(const VImage& source, const VImage& destination, uint8_t above, uint8_t otherwise, uint8_t limit);
Status rgbaToNV21(const VImageF& rgba, const VImageF& nv21);
Status rgb48ToP010(const VImageF& rgb, const VImageF& p010);  // 16-bit red, green and blue from 0 to 1023

}  // namespace kelo
