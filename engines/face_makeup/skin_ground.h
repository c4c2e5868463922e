// The skin that blush, eye shadow and contour may lie on, by a mask.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"

namespace kelo {

// Fills the holes of a part of a mask, which is 255 on skin: what shines in them is skin as well.
Status closeSkin(void* pool, Plane skin);

// How far a mask limits what is painted on a face, from 0 to 1. One that misses most of the face missed it in the
// shade.
float trustIn(const Mask& skin, const VImage& image, OutlinePoints landmarks);
// Less of a limit, for a mask that isn't trusted.
void relax(Plane skin, float trust);

}  // namespace kelo
