// Where an eye is in the frame, and the masks of its parts.
#pragma once

#include "imagelib/base/owned.h"
#include "kelo/image.h"

namespace kelo {

enum Eye { kLeftOfPicture = 0, kRightOfPicture = 1 };

struct EyeMask {
  VRECT rect = {};  // in the frame: left and top are even, width and height multiples of 4
  OwnedBlock open;  // 255 on the open eye, fading out around it
};

// 2 when the eye is too small to be retouched.
int64_t createWarpedMask(void* pool, const int32_t* outline, Eye eye, int frameWidth, int frameHeight, EyeMask& mask);

struct IrisMasks {
  OwnedBlock pupil;    // strongest at its centre, 0 outside the iris
  OwnedBlock sharpen;  // the open eye, half as strong on the iris's edge
};

// The outline has 103 points: those from 95 on tell the irises.
int64_t createPupilAndSharpenMsk(void* pool, const int32_t* outline, Eye eye, const EyeMask& mask, IrisMasks& iris);

}  // namespace kelo
