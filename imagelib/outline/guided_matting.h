// Fits the edges of a mask to those of its picture.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// Both masks may have any size, and they may be one. The smaller the faces, the finer the edges.
Status matteByGuide(void* pool, const VImage& image, Faces faces, const VBLK& mask, VBLK& matte);

}  // namespace kelo
