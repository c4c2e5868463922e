#pragma once

#include "kelo/makeup_template.h"

namespace kelo {

// Prints what a face gets and what was wished for it, kind by kind; of a pair, the right one comes first.
void logLevels(bool isVideo, int face, const MakeupLevelRecord& levels, const MakeupParam& wishes);

}  // namespace kelo
