// The light map of a frame: how light falls on a face that is lit well, laid over each of the faces.
#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

struct SkinLightMap {
  OwnedBlock light;  // 128 changes nothing
  OwnedBlock weight;
};

// The map has the size of the mask, which covers the frame, and never more weight than it. Each face has as much as its
// zoom allows; outlines that no real face has are left out.
Status makeLightMap(void* pool, const LabSkin& skin, Faces faces, int frameWidth, int frameHeight, const VBLK& mask,
                    SkinLightMap& map);

}  // namespace kelo
