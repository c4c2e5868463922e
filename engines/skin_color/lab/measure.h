// Measures the faces of a frame and decides how far their skin shall move.
#pragma once

#include <span>

#include "engines/skin_color/skin_color.h"

namespace kelo {

// The defaults of this engine.
inline constexpr SkinColorParam kSkinColorLabDefaults = {.bEnabled = 1,
                                                         .iSkinColorMode = 1,
                                                         .fTargetH = 0.42f,
                                                         .fTargetS = 0.27f,
                                                         .fTargetV = 0.85f,
                                                         .iLevelH = 100,
                                                         .iLevelS = 100,
                                                         .iLevelV = 100,
                                                         .iSkinContrastLevel = 100,
                                                         .iBackgroundContrastLevel = 50,
                                                         .iSkinShadingLevel = 75};

// Faces without landmarks serve by their boxes. What is wanted is one entry for all faces or, where the scene labels
// its people, one for each state. After a failure `skin` allows no correction, and nor does it where none is wanted.
Status measureSkin(const SkinScene& scene, std::span<const SkinColorParam> wanted, LabSkin& skin);

}  // namespace kelo
