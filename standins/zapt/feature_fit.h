// Finds what the landmarks only guess from a face's usual shape: brows, irises and the edges of the lips.
#pragma once

#include "standins/zapt/face_outline.h"
#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {

// Moves these parts of an outline to where the picture shows them. Where it isn't clear, they stay.
void fitFeatures(const UprightFrame& frame, OutlinePoints& outline);
// Whether a head was seen from the side, where an outline reaches out into the background.
bool isHalfAFace(const UprightFrame& frame, const OutlinePoints& outline);
// Whether hair hangs over the picture's left or right eye, but not over the other one.
std::array<bool, 2> coveredEyes(const UprightFrame& frame, const OutlinePoints& outline);

}  // namespace kelo::zapt
