// Images in files: BMP for the formats that fit it, else the bare rows.
#pragma once

#include <cstdint>
#include <string>

#include "kelo/image.h"

namespace oqe::ImgOps {

int32_t dumpImage(const VImage& image, const std::string& path);

// Planes follow each other, without gaps between their rows; a single plane keeps its stride.
int32_t dumpRaw(const VImage& image, const std::string& path);

// Fills an image of the format and size that was dumped. A single plane that isn't BMP needs the same stride too.
int32_t loadImage(const VImage& image, const std::string& path);

}  // namespace oqe::ImgOps
