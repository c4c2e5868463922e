// What lipstick has to do beyond lying where its artwork does. All anchors are those of lips.
#pragma once

#include "engines/face_makeup/anchors.h"
#include "face_model/painter.h"

namespace kelo {

// The artwork's own colour in the middle of the lower lip: blue, green, red and alpha.
std::array<uint8_t, 4> lipColor(const VImage& artwork, const AnchorPoints& anchors);

Path betweenLips(const AnchorPoints& anchors);

// Paints on beyond the lips that the artwork was drawn on, in its own colour, for a mask that cuts it to those of a
// face. Between their edges it stays as it was drawn.
void spreadLipstick(const VImage& artwork, const AnchorPoints& anchors);

}  // namespace kelo
