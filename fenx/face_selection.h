// Which of the detected faces the caller meant.
#pragma once

#include "fenx/base/face_info.h"
#include "kelo/fenx.h"

namespace kelo {

// Keeps for each of the caller's rectangles the face that overlaps it most; all of them when the caller's count is
// negative. `rotation` is the device's.
FenxFaceInfo selectFaces(const KeloFenxFaces& wanted, const FenxFaceInfo& detected, int32_t rotation);

}  // namespace kelo
