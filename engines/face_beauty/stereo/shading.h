// Lays light and shadow over a face that is so coarse that it holds no detail.
#pragma once

#include <array>

#include "engines/face_beauty/stereo/stereo_masks.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

// The face at some size, with what lies over it there.
struct CoarseFace {
  YuvPlanes pixels;
  std::array<ConstPlane, kStereoMasks> masks;
  float gain = 1;  // what its skin lacks to the light of light skin, for which all numbers are made
};

// Shares from 0 to 1.
struct Shading {
  float model = 0;  // how far the nose follows the model's light
  float shadow = 0, highlight = 0;
};

// The mean luma of the nose, and of its ridge alone; 0 without any.
struct NoseLight {
  float whole = 0, ridge = 0;
};
NoseLight noseLight(const CoarseFace& face);

void shade(const CoarseFace& face, const Shading& shading);

// Takes away some of the detail that a level has over the next coarser one, where the skin is flat. `strength` is for a
// weight of 255.
Status calmDetail(void* pool, Threads threads, ConstPlane coarser, const VBLK& weights, float strength, Plane level);

}  // namespace kelo
