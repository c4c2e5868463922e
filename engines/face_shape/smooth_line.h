#pragma once

#include <initializer_list>
#include <span>

#include "imagelib/base/point.h"

namespace kelo {

// Places along the smooth line through all of these, evenly many between each two. The last place isn't among them.
void sampleLine(std::initializer_list<PointF> through, std::span<PointF> samples);

}  // namespace kelo
