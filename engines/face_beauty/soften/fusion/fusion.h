// Skin that was retouched elsewhere comes back into its frame: that of the AI-skin network, or of the retouch library.
#pragma once

#include <span>

#include "engines/ai_skin/retouched_face.h"
#include "engines/face_beauty/soften/common/soften_frame.h"

namespace kelo {

// Faces of the retouch library that can be used: at most 5, in NV21 and inside the frame.
std::vector<RetouchedFace> usableFaces(const FBGtrParam& param, const VImage& frame, Faces faces);

// Blends the faces into the frame wherever its masks have skin. What is fused needs no more softening: the masks lose
// it.
Status fuseFaces(SoftenFrame& frame, std::span<const RetouchedFace> faces);

// Those that the frame's settings name, if any.
Status fuseRetouchedSkin(SoftenFrame& frame);

}  // namespace kelo
