#pragma once

#include "engines/face_beauty/soften/common/soften_frame.h"

namespace kelo {

// Makes every mask that the frame's parameters ask for. Effects whose mask can't be made are switched off.
Status makeSkinMasks(SoftenFrame& frame);

}  // namespace kelo
