// Whose skin a pixel is, from a mask in which each person has a label.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

// Of the labels' size: the index of the face to whom the label belongs, or the number of faces where none does. Labels
// may have any values but 0, which is nobody's.
Status mapFaces(const VBLK& labels, Faces faces, int frameWidth, int frameHeight, OwnedBlock& map);

}  // namespace kelo
