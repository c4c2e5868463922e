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

// Faces without a known outline are passed over. Without a skin mask the faces alone say where skin is. After a failure
// `skin` allows no correction.
Status measureSkin(const SkinScene& scene, const SkinColorParam& wanted, HsvSkin& skin);

// How far the skin shall move towards a target, in percent.
Hsv levelsFor(const HsvSkin& skin, const SkinColorParam& wanted);
// Decides again, for another target.
void settleLevels(const SkinColorParam& wanted, HsvSkin& skin);

}  // namespace kelo
