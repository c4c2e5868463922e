// Which of the detected faces the caller meant.
#pragma once

#include "fenx/base/vision.h"
#include "kelo/fenx.h"

namespace kelo {

// Moves the faces that overlap the caller's rectangles most to the front of the list, in the order of detection; all of
// them when the caller's count is negative. `rotation` is the device's.
void selectFaces(const KeloFenxFaces& wanted, int32_t rotation, Vision& vision);

}  // namespace kelo
