#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Where a part of a frame (NV21) shows the skin of a face up to its very edge, and its neck. Freckles belong to it,
// hair and clothes don't. `people` covers the same part, or has no samples. The mask is coarse.
Status findOwnSkin(void* pool, Threads threads, const VImage& part, const VRECT& place, const Face& face,
                   ConstPlane people, OwnedBlock& skin);

}  // namespace kelo
