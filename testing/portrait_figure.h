// The person in a drawn portrait.
#pragma once

#include "testing/portrait_canvas.h"

namespace kelo::testing {

// Where the standard face's canvas lies now. Returns the places of the skin spots on that canvas.
Path drawFigure(PortraitCanvas& canvas, Colour clothes);

}  // namespace kelo::testing
