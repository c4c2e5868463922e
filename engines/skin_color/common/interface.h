// What the exported functions of both engines do alike.
#pragma once

#include <vector>

#include "engines/skin_color/skin_color.h"
#include "imagelib/base/log.h"
#include "imagelib/base/mask.h"
#include "imagelib/base/owned.h"
#include "kelo/face_beauty.h"
#include "kelo/faces.h"

namespace kelo {

// Both engines take outlines of 95 to 120 points, and have a code of their own for more.
Status checkPointCount(const VOUTLINES* outlines);
// The first faces of a record, which may be null, with everything inside the image.
std::vector<Face> facesInside(const VOUTLINES* outlines, const VImage& image);

// What is going to be measured, and in which words a missing mask is told.
void logStart(const EngineLog& log, const char* function, const SkinScene& scene, const char* noMask);

// Targets and levels as far as they have a meaning: 0 to 1, and 0 to 100.
SkinColorParam withinRange(SkinColorParam given);

// A slider that moves during a preview reaches the picture over several frames; modes stay as they are. Only the Lab
// engine has a shading level.
void followPreview(const SkinColorParam& given, SkinColorParam& current, bool withShading);

// Segments the skin of a frame into a square mask, which `view` then shows without owning it.
Status segmentSkin(const VImage& frame, const VOUTLINES* outlines, int side, OwnedBlock& mask, VImage& view);

// A caller's mask, which is the first plane of an image of any format; without samples when there is none.
Mask maskOf(const VImage* image);

// Whether cameras deliver frames in this format. The log tells of others.
bool isOfCamera(uint32_t format);

// An NV21 view of a frame: the frame itself, or `converted` where it has another format. An odd last row or column is
// left out.
Status viewAsNv21(const VImage& frame, OwnedImage& converted, VImage& view);

}  // namespace kelo
