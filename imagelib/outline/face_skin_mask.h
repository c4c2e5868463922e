// Masks of skin, corrected by what faces say.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// Adds the skin colour's likelihood around faces that the mask covers poorly. The faces are those of a frame of the
// given size; mask and image may have others.
Status addSkinAroundFaces(void* pool, const VImage& image, Faces faces, int width, int height, VBLK& mask);

// Fades a mask out with the distance from the faces, which are the image's. It stays as it is when none is clear
// enough.
Status fadeFromFaces(void* pool, const VImage& image, Faces faces, VBLK& mask);

}  // namespace kelo
