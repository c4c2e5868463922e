#pragma once

#include "engines/face_beauty/soften/color/soften_colors.h"

namespace kelo {

// Softens a frame whose masks, curves and colours are there, on the processor that its parameters ask for.
Status softenImage(SoftenFrame& frame, const SoftenColors& colors);

}  // namespace kelo
