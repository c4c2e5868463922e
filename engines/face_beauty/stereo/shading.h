// Lays light and shadow over a face that is so coarse that it holds no detail.
#pragma once

#include <array>
#include <optional>

#include "engines/face_beauty/stereo/stereo_masks.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

// The face at some size, with what lies over it there.
struct CoarseFace {
  YuvPlanes pixels;
  std::array<ConstPlane, kStereoMasks> masks;
};

// Shares from 0 to 1.
struct Shading {
  float model = 0;  // how far the nose follows the model's light
  float shadow = 0, highlight = 0;
};

// The mean luma of the nose, and of its ridge alone. Nothing where no skin is.
struct NoseLight {
  std::optional<float> whole, ridge;
};
NoseLight noseLight(const CoarseFace& face);

void shade(const CoarseFace& face, const Shading& shading);

// Where the region is flat skin, as opposed to edges: as large as the luma.
Status findFlatSkin(void* pool, Threads threads, ConstPlane luma, const VBLK& region, OwnedBlock& flat);
// Takes away some of the detail that a level has over the next coarser one. `strength` is for a weight of 255.
void calmDetail(Threads threads, ConstPlane coarser, const VBLK& weights, float strength, Plane level);

}  // namespace kelo
