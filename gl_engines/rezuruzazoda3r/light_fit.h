// How much light and shadow suits a face, by what the photo shows of it.
#pragma once

#include "imagelib/base/face.h"
#include "imagelib/base/mask.h"

namespace kelo {

// Shares of what was asked for, from 0 to 1.
struct LightFit {
  float light = 1;   // less on skin that is in the dark, or bright and flat
  float shadow = 1;  // less there as well, and on turned faces
  float aside = 0;   // what a turned face gets on top of the level, up to 0.26
};

// Both planes cover the photo. Without them, only the outline counts.
LightFit fitLight(const Face& face, ConstPlane luma, const Mask& skin);

}  // namespace kelo
