// Where an eye is in the frame, and the masks of its parts.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

enum Eye { kLeftOfPicture = 0, kRightOfPicture = 1 };

struct EyeMask {
  VRECT rect = {};  // in the frame: left and top are even, width and height multiples of 4
  OwnedBlock open;  // 255 on the open eye, fading out around it
};

// Fails when the eye is too small to be retouched.
Status findEye(void* pool, OutlinePoints outline, Eye eye, int frameWidth, int frameHeight, EyeMask& mask);

struct IrisMasks {
  OwnedBlock pupil;    // strongest at its centre, 0 outside the iris
  OwnedBlock sharpen;  // the open eye, half as strong on the iris's edge
};

// The outline has 103 points: those from 95 on tell the irises.
Status findIris(void* pool, OutlinePoints outline, Eye eye, const EyeMask& mask, IrisMasks& iris);

}  // namespace kelo
