// The skin of faces that is measured: cheeks, nose, chin and the lower forehead, without brows, eyes, nostrils and
// lips.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Clears a skin mask wherever none of the faces shows such skin. The faces' points are pixels of a frame of this size,
// which the mask covers. Faces that are less certain, or that the mask is too small for, are left out; without any
// other the mask is cleared and the call fails.
Status keepFacialSkin(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask, float leastConfidence = 0);

// Lowers a mask to 0 over the same brows, eyes, nostrils and lips, and leaves the rest as it is.
Status leaveOutFeatures(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask);

}  // namespace kelo
