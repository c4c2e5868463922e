#pragma once

#include <cstdint>
#include <string>

namespace kelo {

// Writes pixels of four bytes as they are read from a framebuffer: as luma what is red in it, as pairs of chroma what
// is green and blue in every second column of every second row. False when not all has reached the file.
bool dumpNv21(const std::string& path, const uint8_t* pixels, int width, int height);

}  // namespace kelo
