// Non-local means: a block of pixels becomes the weighted mean of the blocks around it, each weighted by how alike its
// neighbourhood is.
#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

struct NonLocalMeans {
  enum class Search {
    kAll,      // every block within the radius
    kOutward,  // from the most alike neighbour on; goes three pixels far
  };

  Search search = Search::kOutward;
  int blockSize = 4;  // or 8
  int radius = 3;
  int distanceScale = 100;  // the higher, the less do unlike blocks count
  int keep = 0;             // the percentage of the unfiltered pixel that stays where the mask is 255
};

// Filters a region of the plane in place; kInvalid when the search would leave the plane. The mask, if any, covers a
// frame as wide as the region at its own scale, in which the region starts at row `maskTop`.
Status filterNonLocal(void* pool, Threads threads, const Plane& plane, const VRECT& region, const NonLocalMeans& filter,
                      const VBLK* mask = nullptr, int maskTop = 0);

}  // namespace kelo
