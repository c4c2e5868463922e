// How a picture has to be turned for its people to stand upright.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "kelo/rotate.h"

namespace kelo {

// By the clearest face of a picture of the given size. Cause::kFailed, and no turn, when none is clear enough.
Status findUprightTurn(Faces faces, int width, int height, RotateType& turn);
// By the angle at which the camera was held: 0, 90, 180 or 270 degrees.
Status findUprightTurn(int angleDegrees, RotateType& turn);

}  // namespace kelo
