#pragma once

#include "imagelib/base/face.h"
#include "imagelib/warp/warped_mask.h"

namespace kelo {

// Where the pouch under an eye lies in the frame, strongest near the nose. The fold of a smile keeps nearly all of its
// shadow, and nothing below the rim of glasses belongs to it. kInvalid for an eye without any width.
Status createPouchMask(void* pool, const Face& face, int eye, PlacedMask& mask);

}  // namespace kelo
