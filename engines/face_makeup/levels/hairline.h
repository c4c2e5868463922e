#pragma once

#include "engines/face_makeup/frame.h"

namespace kelo {

// How far the hairline of a face lies above its brows, measured as kUsualHairline, which it is where no mask of skin
// shows it.
float hairlineOf(const Mask& skin, const VImage& image, OutlinePoints landmarks);

}  // namespace kelo
