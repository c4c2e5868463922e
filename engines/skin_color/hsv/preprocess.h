#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

inline constexpr SkinColorParam kDefaultHsvParam = {.bEnabled = 1,
                                                    .iSkinColorMode = 0,
                                                    .fTargetH = 0.52f,
                                                    .fTargetS = 0.21f,
                                                    .fTargetV = 0.85f,
                                                    .iLevelH = 100,
                                                    .iLevelS = 100,
                                                    .iLevelV = 100,
                                                    .iSkinContrastLevel = 50,
                                                    .iBackgroundContrastLevel = 50};

// Measures the skin of a frame's faces and settles how strongly it is corrected. The mask is 255 on skin; without
// samples the faces alone say where it is. A photo that can't be measured isn't corrected either.
Status measureSkin(SkinColorHandle& handle, const VImage& frame, Faces faces, ConstPlane mask);

}  // namespace kelo
