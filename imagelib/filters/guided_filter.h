// Guided filters: they smooth what is flat in a guide and keep its edges.
#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

struct GuidedFilter {
  int radius = 0;
  int factor = 1;  // the filter works at 1 / factor of the size
  float eps = 0;   // the variance below which a window counts as flat: for bytes, of samples in 0 to 1
};

// Each plane guides itself. The output may be the source.
Status filterGuided(Threads threads, const ConstPlane& source, const Plane& output, const GuidedFilter& filter);
Status filterGuided(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& output,
                    const GuidedFilter& filter);

// Only as far as the mask has it, which covers a frame at a scale of its own. `region` is the plane's place in that
// frame.
Status filterGuided(void* pool, Threads threads, const PlaneOf<const float>& source, const PlaneOf<float>& output,
                    const GuidedFilter& filter, const VBLK& mask, const VRECT& region);

// Fits a matte to its picture, which has colours or a plane of luma.
Status fitMatte(Threads threads, const VImage& picture, const ConstPlane& matte, const Plane& output,
                const GuidedFilter& filter);

}  // namespace kelo
