// Where a face is darker than the skin around it.
#pragma once

#include "engines/face_beauty/despot/despot_params.h"
#include "imagelib/base/owned.h"

namespace kelo {

// How much darker each pixel is than the mean of the square around it. Nothing is found within `radius`, up to
// kLargestBoxRadius, of the border.
void findDarkerPixels(ConstPlane source, int radius, Plane difference);

// The spots of a class, of which the first has the finest, in the size of the face.
Status mapSpots(void* pool, ConstPlane face, int spotClass, const DespotParam& param, OwnedBlock& map);
// The wider classes in one map.
Status mapWiderSpots(void* pool, ConstPlane face, const DespotParam& param, OwnedBlock& map);

}  // namespace kelo
