// Whose skin a pixel is, from a mask of the people.
#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// Of the labels' size: the index of the scene's face to whom a pixel belongs. Skin of nobody, of bystanders and of
// faces from `others` on has the index `others`. Labels may have any values but 0, which is nobody's; where people
// share one, a pixel belongs to the nearest face.
Status mapFaces(const SkinScene& scene, size_t others, OwnedBlock& map);

}  // namespace kelo
