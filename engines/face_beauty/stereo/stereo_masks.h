// Where a face has its light and its shadow.
#pragma once

#include <array>

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

enum StereoMask {
  kModelLight,   // the luma of a well-lit face
  kModelRegion,  // how far a face follows it
  kShadow,
  kHighlight,
  kStereoMasks
};
using StereoMasks = std::array<OwnedBlock, kStereoMasks>;

// Lays the templates over a face's rectangle of the frame, in one small size. All but the model's light end with the
// skin, whose mask covers the frame.
Status createStereoMasks(void* pool, Threads threads, const Face& face, const VRECT& rect, ConstPlane skin,
                         const VImage& frame, StereoMasks& masks);

}  // namespace kelo
