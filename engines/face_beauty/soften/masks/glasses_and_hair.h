// Spectacle frames and strands of hair lie on faces but are no skin. Masks cover the whole frame.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Clears the rims of glasses, and the bridge between them.
void removeGlassByOutline(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask);
// Lowers the mask around the rims only where the frame has edges there.
Status removeGlassByBlur(void* pool, const VImage& frame, Faces faces, Plane mask);
// Lowers the mask around faces wherever the frame is textured.
Status removeHairByDiff(void* pool, const VImage& frame, Faces faces, Plane mask);

// Lowers the mask wherever luma of the same size is uneven: on curls, and along the edges of the face.
Status keepCalmAreas(void* pool, const ConstPlane& luma, int radius, const Plane& mask);

}  // namespace kelo
