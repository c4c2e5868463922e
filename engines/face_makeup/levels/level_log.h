#pragma once

#include "engines/face_makeup/levels/face_view.h"
#include "engines/face_makeup/levels/light.h"
#include "kelo/makeup_template.h"

namespace kelo {

// Prints what may weaken the makeup of a face.
void logReasons(const FaceView& view, const FaceLight& light);

// Prints what a face gets and what was wished for it, kind by kind; of a pair, the right one comes first.
void logLevels(bool isVideo, int face, const MakeupLevelRecord& levels, const MakeupParam& wishes);

}  // namespace kelo
