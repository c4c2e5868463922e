// The ways to depth, chosen by the type of the depth. Each opens the phone's libraries that it needs and no others.
#pragma once

#include <memory>

#include "fenx/bokeh/depth_source.h"

namespace kelo {

// The size that depth maps of a photo have.
Status measureDepthSize(const BokehContext& context, int32_t photoWidth, int32_t photoHeight, FoundDepth& depth);

// From two cameras, or from one where those can't be had. It can begin before its photo comes. Null for depth types
// that need no such step.
std::unique_ptr<DepthSource> makeSparseDepth(const BokehContext& context, FoundDepth& depth);

// From what the sparse one left, or from the photo alone: depth for each pixel of the map.
std::unique_ptr<DepthSource> makeDenseDepth(const BokehContext& context, FoundDepth& depth);

}  // namespace kelo
