// Whose skin a pixel is, from a mask of the people.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Of the labels' size: the index of the face to whom a pixel belongs. Skin of nobody, and that of faces from `others`
// on, has the index `others`. Labels may have any values but 0, which is nobody's; where people share one, a pixel
// belongs to the nearest face.
Status mapFaces(ConstPlane labels, Faces faces, size_t others, int frameWidth, int frameHeight, OwnedBlock& map);

}  // namespace kelo
