// Spectacle frames and strands of hair lie on faces but are no skin. Masks cover the whole frame.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Clears the rims of glasses, and the bridge between them.
Status cutOutGlasses(void* pool, Faces faces, int frameWidth, int frameHeight, Plane mask);
// Lowers the mask around the rims only where the frame has edges there.
Status fadeAtGlasses(void* pool, const VImage& frame, Faces faces, Plane mask);

// A face with its surroundings, and where in it the frame is smooth. Empty for a face that isn't clear.
struct SmoothParts {
  VRECT area = {};
  OwnedBlock smooth;  // of a size of its own
};
Status findSmoothParts(void* pool, const VImage& frame, const Face& face, SmoothParts& out);
// Lowers the mask where the frame is textured instead.
void fadeInTexture(const SmoothParts& parts, const VImage& frame, Plane mask);

// Lowers the mask wherever luma of the same size is uneven: on curls, and along the edges of the face.
Status keepCalmAreas(void* pool, const ConstPlane& luma, int radius, const Plane& mask);

}  // namespace kelo
