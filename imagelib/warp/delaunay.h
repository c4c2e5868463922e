#pragma once

#include <cstdint>
#include <vector>

#include "imagelib/base/point.h"

namespace kelo {

// The Delaunay triangulation of a small set of points, as triples of indices; none when the points span no area.
std::vector<uint32_t> triangulate(PixelSpan points);

}  // namespace kelo
