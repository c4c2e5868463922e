#pragma once

#include "engines/face_beauty/soften/masks/frame_preview.h"
#include "imagelib/base/face.h"

namespace kelo {

// Lowers a mask wherever the colour isn't that of a face's own skin, as far as it differs: on hair, clothes, beard and
// lips. Skin of any colour and in any light is known by the middle half of what the faces show of it, and hair by what
// lies around them. A mask of the same size says where hair may be on faces, too: 255 there.
Status keepSkinTones(void* pool, const FramePreview& frame, Faces faces, int frameWidth, int frameHeight,
                     ConstPlane hair, Plane mask, Threads threads = {});

}  // namespace kelo
