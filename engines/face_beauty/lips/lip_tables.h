#pragma once

#include "engines/face_beauty/common/mixed_table.h"

namespace kelo {

// Fresher lips for a level from 1 to 100. A man's change less.
ColorTable lipTable(bool isMale, int level);

}  // namespace kelo
