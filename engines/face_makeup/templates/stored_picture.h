// Files, and the pictures that templates come with.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "imagelib/base/picture_file.h"
#include "imagelib/base/status.h"
#include "kelo/makeup_template.h"

namespace kelo {

// kFailed for what isn't a plain file, or is larger than any set of templates.
Status readFile(const char* path, std::vector<uint8_t>& bytes);

// Of the canvas that a kind of flat makeup is drawn on: no artwork is larger.
PictureSize canvasOf(const MakeupTemplate& templ);
// A PNG file into a BGRA image of the same size.
Status readPng(std::span<const uint8_t> file, const VImage& image);
// Into an empty image, which stays so after a failure; larger pictures are refused.
Status loadPng(const char* path, int mostWidth, int mostHeight, VImage& image);

// Light in three channels, from a Radiance, JPEG or BMP file; larger pictures are refused. The values come from malloc.
Status readLightMap(const char* path, int mostWidth, int mostHeight, MakeupFloatImage& map);

}  // namespace kelo
