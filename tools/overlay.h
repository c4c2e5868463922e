// Draws what was found in a picture over it.
#pragma once

#include "imagelib/base/plane.h"
#include "kelo/faces.h"
#include "kelo/image.h"
#include "testing/portrait.h"
#include "testing/portrait_canvas.h"

namespace kelo {

// Tints the picture where the mask, of any size, covers when it is stretched over it.
void tint(const VImage& picture, ConstPlane mask, testing::Colour colour);
// Lines along contour, brows, eyes, nose and lips, and a dot at every point; of outlines with 103 points.
void drawOutlines(const VImage& picture, const VOUTLINES& outlines);

// Skin, hair, lips, eyes and outlines.
void drawFindings(const VImage& picture, testing::Portrait& portrait);

}  // namespace kelo
