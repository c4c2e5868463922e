// Replaces blemishes by the skin around them.
#pragma once

#include <vector>

#include "engines/face_beauty/despot/despot_params.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// The spots of one class on a face.
struct DespotSpotList {
  struct Spot {
    VRECT rect;   // from its first column and row to its last: a spot of one pixel has no size
    bool gentle;  // a quarter of the repair
  };
  std::vector<Spot> spots;
  ConstPlane mask;  // of the face at its working size, as the rectangles are: not 0 on spots
};

// Fills each spot smoothly from the ring around it and keeps its fine texture. Luma never gets darker. A spot amid
// edges stays as it is. The same spots give the same pixels, whatever the threads.
Status repairSpots(void* pool, Threads threads, const DespotSpotList& list, int spotClass, const DespotParam& param,
                   const VImage& face);

}  // namespace kelo
