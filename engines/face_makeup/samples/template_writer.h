// Writes template files, for samples and tests: the library itself only reads them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kelo/makeup_template.h"

namespace kelo {

enum class ArtworkCoding { kRaw, kPng };

std::vector<uint8_t> pngOf(const VImage& image);  // BGRA
std::vector<uint8_t> writeTemplates(std::span<const MakeupTemplate> templates, ArtworkCoding coding);

}  // namespace kelo
