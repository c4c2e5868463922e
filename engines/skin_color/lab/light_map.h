// The light map of a frame: how light falls on a face that is lit well, laid over each of the faces.
#pragma once

#include "engines/skin_color/skin_color.h"

namespace kelo {

// The map has the size of the mask, which covers the frame, and never more weight than it. Each face has as much as its
// luma zoom in the handle allows; outlines that no real face has are left out.
Status OSCHLAB_GetWarpLTemplFaces(void* pool, const SkinColorLabHandle& handle, Faces faces, int frameWidth,
                                  int frameHeight, const VBLK& mask, SkinLightMap& map);

}  // namespace kelo
