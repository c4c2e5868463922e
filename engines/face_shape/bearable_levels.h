// How much of what callers wish a face can take.
#pragma once

#include "engines/face_shape/reshape.h"

namespace kelo {

// Faces seen from the side or from above take less than others, and so do parts whose outline can't be right. Among
// other faces, thin ones bend what stands behind them.
ShapeLevels bearableLevels(const ShapedFace& face, const ShapeFrame& frame, bool amongOthers);

}  // namespace kelo
