// The people of a photo for all stages of its blur.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

// Takes the vision stage's masks as they are, and the faces that the caller means.
void takePeople(BokehContext& context);
// The faces alone. Those of a pair's stage come before the caller's choice.
void takeFaces(BokehContext& context, Faces faces);

// Brings the masks but for the matte to the size of the depth map.
Status fitMasks(BokehContext& context, const FoundDepth& depth);
// Puts another body mask into the place of the vision stage's, in that size.
Status fitBody(BokehContext& context, const FoundDepth& depth, const VImage& mask);

}  // namespace kelo
