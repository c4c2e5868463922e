// Which part of the face a pixel lies on, as despot tells them apart.
#pragma once

#include <cstdint>

#include "imagelib/base/face.h"
#include "imagelib/base/plane.h"

namespace kelo {

// Of a spot that lies on several, the zone with the lowest code counts.
enum FaceZone : uint8_t {
  kOutsideFace = 0,
  kFaceRim = 7,
  kFeature = 8,  // brows, eyes, nostrils and mouth
  kBetweenBrows = 50,
  kNoseFold = 100,
  kMouthCorner = 107,
  kUpperLip = 115,
  kJaw = 119,
  kNoseSide = 128,  // where glasses rest
  kCheeks = 210,
  kForehead = 240,
  kTemple = 255,
};

inline bool maybeDimple(int zone) { return zone == kNoseFold || zone == kMouthCorner; }
inline bool maybeBeard(int zone) { return zone >= kMouthCorner && zone <= kJaw; }

// Fills rows of the zones of a face whose outline lies in them.
void drawFaceZones(OutlinePoints outline, Plane zones, int firstRow, int endRow);

}  // namespace kelo
