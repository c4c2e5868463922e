#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// Corrects an NV21 frame with even sides in place, by what was measured on it.
Status correctFrame(const HsvSkin& skin, const SkinColorParam& wanted, const VImage& frame, bool isPreview);

}  // namespace kelo
