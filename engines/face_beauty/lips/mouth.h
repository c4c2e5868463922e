// Where a mouth is in the frame, and the masks of its lips.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

struct Mouth {
  VRECT rect = {};  // in the frame: left and top are even, width and height multiples of 4
  float width = 0;  // from corner to corner
  // Each mask has the rectangle's size.
  OwnedBlock lips;          // without what an open mouth shows between them
  OwnedBlock upper, lower;  // where wrinkles are filled
  OwnedBlock gloss;         // where the lower lip shines
};

// Finds none of a mouth that is too small to be retouched: its masks stay without samples.
Status findMouth(void* pool, OutlinePoints outline, int frameWidth, int frameHeight, Mouth& mouth);

}  // namespace kelo
