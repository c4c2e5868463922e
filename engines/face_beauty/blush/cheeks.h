// Where a face's cheeks are, and the mask of the blush on each.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/warp/warped_mask.h"

namespace kelo {

enum Cheek { kLeftCheek = 0, kRightCheek = 1 };

// A mask that is so many times smaller than the frame, as is its corner.
struct CheekMask {
  PlacedMask placed;
  int scale = 1;
};

// Whether a cheek's side of the contour is in the picture.
bool isInPicture(OutlinePoints outline, Cheek cheek, int width, int height);

Status layBlush(void* pool, OutlinePoints outline, Cheek cheek, int width, int height, CheekMask& mask);

}  // namespace kelo
