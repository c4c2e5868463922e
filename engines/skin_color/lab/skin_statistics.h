// What the skin of a photo looks like: its lumas, its median colour, and how its lightness and chroma spread.
#pragma once

#include <span>

#include "engines/skin_color/skin_color.h"
#include "imagelib/base/histogram.h"

namespace kelo {

// Skin is where the mask, which covers the NV21 frame in a size of its own, exceeds 200. Without any, these fail and
// write nothing.

// The histograms of L and chroma are counted when the state says that it has them.
Status measureColors(const VImage& frame, const VBLK& mask, Histogram& luma, LabFace& state);

// Several faces: the map says which state a pixel belongs to. The last state measures the skin of the whole frame,
// which also stands for a face that shows none.
Status measureColorsByFace(const VImage& frame, const VBLK& mask, const VBLK& faceMap, std::span<LabFace> states);

}  // namespace kelo
