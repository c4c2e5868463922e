// Finds the skin of neck and body, which has to follow the face's colour.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"

namespace kelo {

struct BodySkin {
  OwnedBlock mask;  // 255 on skin outside of the faces
  OwnedBlock neck;  // the same, but only below the chins of the first three faces: where the neck's colour is measured
  float certainty = 1;  // 0 when much of what should be hair counts as skin
};

// Both masks cover the frame, to whose pixels the faces' points refer. Skin is where both say so; the result has the
// size of the first.
Status findBodySkin(void* pool, Faces faces, int frameWidth, int frameHeight, const VBLK& skin, const VBLK& skinByColor,
                    BodySkin& body);

}  // namespace kelo
