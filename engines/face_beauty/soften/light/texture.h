// Texture of the skin: coarse one is evened out, and what has become too smooth gets some grain.
#pragma once

#include "engines/face_beauty/soften/common/soften_frame.h"

namespace kelo {

// Takes coarse texture back into the skin around it. `quality` says where it may be.
Status evenCoarseTexture(void* pool, const LevelWindow& window, const VBLK& skin, const VBLK& quality,
                         std::span<const uint8_t, 256> lumaWeights);

// What a detail of the skin becomes: bright dots are pressed down, and the finest differences get a little grain. Both
// levels are 0 to 100.
class TextureChange {
 public:
  TextureChange(int pressWhiteDotLevel, int addTextureLevel)
      : press_(std::min(pressWhiteDotLevel, 100) / 100.0f), add_(std::min(addTextureLevel, 100) / 100.0f) {}
  bool any() const { return press_ > 0 || add_ > 0; }
  // The weight is 0 to 1. A place always gets the same grain.
  int operator()(int detail, float weight, int x, int y) const;

 private:
  float press_, add_;
};

// 255 where the luma is flat, 0 along edges.
Status findAreasWithoutEdges(void* pool, ConstPlane luma, OwnedBlock& flat);

}  // namespace kelo
