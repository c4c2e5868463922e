#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/histogram.h"

namespace kelo {

// The luma inside the line through some points of a face, at up to 200 x 200 places whatever its size. No samples where
// the line has no area in the image, which has luma in its first plane.
Histogram lumaInside(const VImage& image, OutlinePoints line);

// The luma of light skin in normal light.
inline constexpr float kLightSkinLuma = 145;

// The luma that light skin would have in the light of a face, from the luma inside its contour: dark skin in good light
// isn't a dark scene.
float lightOn(const Histogram& face);

}  // namespace kelo
