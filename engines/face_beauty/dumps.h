// Pictures and faces written to files while a property asks for them.
#pragma once

#include <string>

#include "engines/face_beauty/common/picture_dump.h"
#include "imagelib/base/face.h"
#include "kelo/face_beauty.h"

namespace kelo {

// Each is for the images that follow.
bool imageDumpsEnabled();    // what the pre-process gets and makes
bool processDumpsEnabled();  // the frame after each feature

// How the paths of one image's dumps begin: a folder and the time.
std::string newDumpBase();

void dumpMask(const Mask& mask, const std::string& base);  // if there is one
// Their number, rolls, rectangles, outlines, confidences and poses back to back, each list behind its length.
void dumpFaces(Faces faces, const std::string& path);
// The switch and the number, then a rectangle and a face's index for each picture; the pictures in files of their own.
void dumpRetouchedFaces(const FBGtrParam& param, const std::string& base);

}  // namespace kelo
