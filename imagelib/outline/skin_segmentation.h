// Finds skin by the segmentation library, which knows upright people only.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// The clearest face says how the image has to be turned, or else the angle: 0, 90, 180 or 270 degrees. The mask may
// have any size.
Status findSkin(void* pool, const VImage& image, Faces faces, int angleDegrees, VBLK& mask);

}  // namespace kelo
