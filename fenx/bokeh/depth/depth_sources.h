// The ways to depth, chosen by the context's depth type. Each opens the phone's libraries that it needs and no others.
#pragma once

#include <memory>

#include "fenx/bokeh/depth_source.h"

namespace kelo {

// The size that depth maps of a photo have: the context's depthWidth and depthHeight.
Status measureDepthSize(BokehContext& context, int32_t photoWidth, int32_t photoHeight);

// From two cameras, or from one where those can't be had. It can begin before its photo comes. Null for depth types
// that need no such step.
std::unique_ptr<DepthSource> makeSparseDepth(BokehContext& context);

// From what the sparse one left in the context, or from the photo alone: depth for each pixel of the map.
std::unique_ptr<DepthSource> makeDenseDepth(BokehContext& context);

}  // namespace kelo
