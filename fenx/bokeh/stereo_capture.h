// What the cameras saw before the photo.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

// Copies all of it into the context, which afterwards needs nothing of the caller's. Leaves none of it after a failure.
Status takeCapture(const KeloFenxSparseDepthParam& param, BokehContext& context);

}  // namespace kelo
