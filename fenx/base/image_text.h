// Images and rectangles in one line of text, for the log.
#pragma once

#include <cstdint>
#include <string>

#include "kelo/fenx.h"

namespace oqe {

std::string rectToString(int32_t left, int32_t top, int32_t right, int32_t bottom);
std::string imageToString(const VImage& image);

}  // namespace oqe

namespace kelo {

// With all planes and the buffer's file descriptor, so that its words are others than those above.
std::string imageToString(const VImageF& image);

}  // namespace kelo
