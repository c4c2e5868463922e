// Measures the faces of a frame and decides how far their skin shall move.
#pragma once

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

// The frame may have any format that turns into NV21. Faces without landmarks serve by their boxes. `skin` is 255 on
// skin, of any size; null when nobody looked for it. Where colours differ by face, `people` has a label for each, and
// the handle's parameters are an array of kStates.
//
// After a failure a photo's skin stays as it is, and a preview goes on as before. A preview doesn't measure every
// frame.
Status preprocessSkin(SkinColorLabHandle& handle, const VImage& image, Faces faces, const VBLK* skin,
                      const VBLK* people = nullptr);

}  // namespace kelo
