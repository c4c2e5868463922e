// Pictures and faces written to files while a property asks for them.
#pragma once

#include <string>

#include "kelo/faces.h"

namespace kelo {

// Each is for the images that follow.
bool imageDumpsEnabled();    // what the pre-process gets and makes
bool processDumpsEnabled();  // the frame after each feature

// How the paths of one image's dumps begin: a folder and the time.
std::string newDumpBase();

void dumpPicture(const VImage& image, const std::string& base);
// The records' counts and arrays back to back; an array that is missing is left out.
void dumpFaces(const VFACES& faces, const VOUTLINES& outlines, const std::string& path);

}  // namespace kelo
