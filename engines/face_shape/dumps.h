// Pictures, faces and levels written to files while a property asks for them.
#pragma once

#include <string>

#include "engines/face_shape/engine.h"

namespace kelo {

// Without the property, things stay as they are.
bool wantsDumps(bool before);

// How the paths of one photo's dumps begin: a folder and the time.
std::string newShapeDumpBase();

// What the engine gets for a photo.
void dumpPhoto(const FaceShapeEngine& engine, const VImage& image, const std::string& base);

}  // namespace kelo
