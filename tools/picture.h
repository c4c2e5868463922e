// Picture files for tools and tests; the library itself never reads one.
#pragma once

#include <string>

#include "imagelib/base/owned.h"

namespace kelo {

// All of these throw std::runtime_error with one line that says what is wrong, and in which file.

OwnedImage createRgb(int64_t width, int64_t height);
// The RGB pixels of a PNG or JPEG file, the way up that the camera noted; at least 2 x 2, which frames need.
OwnedImage readPicture(const std::string& path);
// The picture as the library takes it, in NV21: without a last odd column or row.
OwnedImage frameOf(const VImage& rgb);
// Replaces an old file only when the new one is whole.
void writePng(const std::string& path, const VImage& rgb);

}  // namespace kelo
