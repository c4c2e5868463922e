// How far a correction may go before it looks wrong.
#pragma once

#include "engines/skin_color/common/skin_light.h"
#include "engines/skin_color/hsv/tuning.h"

namespace kelo {

// Factors from 0 to 1 for hue, saturation and value, by how far the measured skin lies from the target.
Hsv correctionStrength(const Hsv& skin, const Hsv& target, const HsvTune& tune);

// By how surely the largest faces are faces; 1 where nobody says.
float trustInFaces(Faces faces, int frameWidth, int frameHeight);

// Less against the light, where skin is veiled and its colour isn't its own.
float backLightZoom(const SkinLight& light, float missingValue);

}  // namespace kelo
