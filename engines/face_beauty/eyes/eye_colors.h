// The colours of an eye: its iris and pupil, and its white.
#pragma once

#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

// Gives a dark iris contrast and light. Levels go from 1 to 100. `darkShare` becomes the share of dark pixels in the
// pupil; a bright iris stays as it is, and so does the share.
Status brightenIris(void* pool, int level, const VBLK& pupil, VImage& eye, float& darkShare);

// Whitens what is open and not iris.
Status whitenEye(void* pool, int level, const VBLK& pupil, const VBLK& open, VImage& eye);

}  // namespace kelo
