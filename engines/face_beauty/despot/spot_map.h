// Where a face is darker than the skin around it.
#pragma once

#include "engines/face_beauty/despot/despot_params.h"
#include "imagelib/base/owned.h"

namespace kelo {

// How much darker each pixel is than the mean of the square around it. Nothing is found within `radius`, 3 or 4, of the
// border.
void BoxFilterDiffData(ConstPlane source, int radius, Plane difference);

// The spots of a class, of which the first has the finest, in the size of the face, whose sides are multiples of 4.
Status generateSpotMap(void* pool, ConstPlane face, int spotClass, OwnedBlock& map);
// The two wider classes in one map.
Status generateSpotMap_opt(void* pool, ConstPlane face, OwnedBlock& map);

}  // namespace kelo
