// Where a face is darker than the skin around it.
#pragma once

#include "engines/face_beauty/despot/despot_params.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// How much darker each pixel is than the mean of the square around it. Nothing is found within `radius`, 3 or 4, of the
// border.
void BoxFilterDiffData(Threads threads, ConstPlane source, int radius, Plane difference);

// The spots of each class, fine ones first, all in the size of the face, whose sides are multiples of 4.
Status generateSpotMap(void* pool, Threads threads, ConstPlane face, PerClass<OwnedBlock>& maps);
// The two wider classes in one map.
Status generateSpotMap_opt(void* pool, Threads threads, ConstPlane face, OwnedBlock& map);

}  // namespace kelo
