// Picture files for tools and tests; the library itself never reads one.
#pragma once

#include <string>

#include "imagelib/base/owned.h"

namespace kelo {

// All of these throw std::runtime_error with one line that says what is wrong, and in which file.

OwnedImage createRgb(int64_t width, int64_t height);
// The RGB pixels of a PNG or JPEG file.
OwnedImage readPicture(const std::string& path);
void writePng(const std::string& path, const VImage& rgb);

}  // namespace kelo
