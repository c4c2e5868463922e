// Measures the faces of a frame and decides how far their skin shall move.
#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

inline constexpr SkinColorParam kSkinColorDefaults = {.bEnabled = 1,
                                                      .iSkinColorMode = 0,
                                                      .fTargetH = 0.52f,
                                                      .fTargetS = 0.21f,
                                                      .fTargetV = 0.85f,
                                                      .iLevelH = 100,
                                                      .iLevelS = 100,
                                                      .iLevelV = 100,
                                                      .iSkinContrastLevel = 50,
                                                      .iBackgroundContrastLevel = 50};

// The frame may have any format that turns into NV21. `skin` is 255 on skin, of any size; without it the faces alone
// say where it is. A photo that can't be measured isn't corrected either; a preview goes on as before.
Status preprocessSkin(SkinColorHandle& handle, const VImage& image, Faces faces, const VBLK* skin);

// Decides again, for another target.
void settleLevels(SkinColorHandle& handle, const SkinColorParam& wanted);

}  // namespace kelo
