// Where a photo is sharp.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

// Sets the focus point: an eye or what is nearest within the camera's focus area, by the depth found so far;
// else where the caller wants it.
void chooseFocusPoint(const BokehContext& context, FoundDepth& depth);

}  // namespace kelo
