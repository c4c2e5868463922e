#pragma once

#include <array>

#include "engines/face_makeup/frame.h"

namespace kelo {

// Which eyes of a face were found beside the person or on the person's edge, as those that a head hides which is seen
// from the side. None without a mask of people.
std::array<bool, 2> eyesBesideHead(const Mask& people, const VImage& image, OutlinePoints landmarks);

}  // namespace kelo
