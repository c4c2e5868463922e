#pragma once

#include "engines/face_beauty/soften/color/soften_colors.h"
#include "engines/face_beauty/soften/opencl/skin_soften_cl.h"

namespace kelo {

// Softens a part of the frame on the graphics processor, with the result that its bands have on the main one. Its left
// and top edges are pixels of the coarsest level too. The frame stays as it is unless everything has worked.
Status softenPart(SkinSoftenCL& processor, const SoftenFrame& frame, const SoftenColors& colors, const VRECT& part);

}  // namespace kelo
