// Images in files: BMP for the formats that fit it, else the bare rows.
#pragma once

#include <string>

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace oqe::ImgOps {

kelo::Status dumpImage(const VImage& image, const std::string& path);

// Planes follow each other, without gaps between their rows; a single plane keeps its stride.
kelo::Status dumpRaw(const VImage& image, const std::string& path);

// Fills an image of the format and size that was dumped. A single plane that isn't BMP needs the same stride too.
kelo::Status loadImage(const VImage& image, const std::string& path);

}  // namespace oqe::ImgOps
