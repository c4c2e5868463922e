// Where the skin of a face shall go: towards the wanted hue and saturation, and only part of the way.
#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// Sets the target colour of a face whose skin is measured and will be brightened by a level of 0 to 100.
void setTarget(const SkinColorParam& wanted, int64_t levelL, LabFace& face);

// Whether all colours are such as skin can have. Light of one colour alone gives others.
bool isPlausible(const LabFace& face);

}  // namespace kelo
