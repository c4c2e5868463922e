// How far the skin of a photo may be brightened: less where the finder was unsure of a face, where skin is dark, and
// where hard light spreads its luma.
#pragma once

#include <array>

#include "engines/skin_color/skin_color.h"
#include "imagelib/base/histogram.h"

namespace kelo {

// Factors from 0 to 1.
struct LumaZooms {
  float lightness = 1;                                       // of the tone curve
  std::array<float, LabSkin::kStates> faces = {1, 1, 1, 1};  // of the light map on each face
};

// Of the frame's first faces, in NV21. Skin is where the mask exceeds 128; `skin` counts the luma of all of it. Faces
// are looked at one by one if asked for, else all as one.
LumaZooms zoomsOf(const VImage& frame, const VBLK& mask, Faces faces, const Histogram& skin, bool oneByOne);

}  // namespace kelo
