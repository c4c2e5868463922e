// Looks for small bright lights in the background, which the blur turns into discs.
#pragma once

#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/bokeh_library.h"

namespace kelo {

// Writes the context's spots. Without them the photo is blurred all the same.
Status findBrightSpots(const BokehLibrary& library, int32_t depthType, BokehContext& context);
void dumpSpots(const BokehContext& context);

}  // namespace kelo
