// Blurs a photo by the depth that is known of it.
#pragma once

#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/bokeh_library.h"

namespace kelo {

// Takes the context's photo and its companion out of focus. The photo stays as it is when that fails, and so does the
// companion.
Status blurBackground(const BokehLibrary& library, const BokehContext& context, const FoundDepth& depth);

}  // namespace kelo
