// What the log says about the makeup that a face gets.
#pragma once

#include "engines/face_makeup/levels/face_view.h"
#include "face_model/makeup_levels.h"

namespace kelo {

// How sure the finder is of each part of a face, and how far that carries makeup.
void logCertainties(bool isVideo, const Face& face, const std::array<float, 10>& certainties);
// What of a face's view weakens makeup.
void logView(bool isVideo, const FaceView& view, bool hasOpenMouth);

// Levels of a photo, and those of a video before and after they follow the last frame's.
enum class LevelStage { kPhoto, kVideoIn, kVideoOut };
// Kind by kind; of a pair, the right one comes first, and last what was wished for.
void logLevels(LevelStage stage, int face, const MakeupLevels& levels, const MakeupParam& wishes);

}  // namespace kelo
