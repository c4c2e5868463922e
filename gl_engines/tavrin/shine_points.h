// Bright spots that somebody found in a photo.
#pragma once

#include <span>

#include "gl_engines/tavrin/given_mesh.h"

namespace kelo {

// Moves the points of a caller's buffer with the photo. kInvalid for a buffer that is too small or of another version,
// which stays as it is.
Status moveShinePoints(const GivenMesh& mesh, PointF size, std::span<uint8_t> buffer);

}  // namespace kelo
