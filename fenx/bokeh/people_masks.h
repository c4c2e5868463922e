// The people of a photo for all stages of its blur.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

// Takes the vision stage's masks and faces into the context, the body masks in the size of the depth map where that is
// known.
Status takePeople(BokehContext& context);
// The faces alone, which are found before there are masks.
void takeFaces(BokehContext& context);

}  // namespace kelo
