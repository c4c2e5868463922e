#pragma once

#include "engines/face_beauty/common/color_tables.h"

namespace kelo {

enum class EyePart { kPupil, kWhite };

// The table of a level from 1 to 100: a mild one up to 50, then more and more of a strong one.
ColorTable eyeTable(EyePart part, int level);

}  // namespace kelo
