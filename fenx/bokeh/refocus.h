// Focuses a stored photo anew.
#pragma once

#include "fenx/bokeh/bokeh_context.h"
#include "fenx/bokeh/bokeh_library.h"

namespace kelo {

// Blurs the context's photo by the packet in its wishes, which also say how strongly and where it is to be sharp. Where
// that fails, the photo and its companion are each as before or whole.
Status refocus(const BokehLibrary& library, BokehContext& context);

}  // namespace kelo
