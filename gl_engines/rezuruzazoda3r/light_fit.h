// How much light and shadow suits a face, by what the photo shows of it.
#pragma once

#include <algorithm>

#include "imagelib/base/face.h"
#include "imagelib/base/mask.h"

namespace kelo {

// All from 0 to 1.
struct LightLevels {
  float light = 0;
  float shadow = 0;
  float skin = 0;  // how bright the face's skin is, 0 where nobody knows

  LightLevels() = default;
  LightLevels(float ofLight, float ofShadow) : light(ofLight), shadow(ofShadow) {}
  // From 0 to 100; what lies outside counts as the nearest of them.
  static LightLevels ofPercent(int64_t light, int64_t shadow) {
    const auto share = [](int64_t level) { return static_cast<float>(std::clamp<int64_t>(level, 0, 100)) / 100; };
    return {share(light), share(shadow)};
  }

  bool any() const { return light > 0 || shadow > 0; }
};

// Less than is wanted where the skin lies in the dark, or is bright and flat; less shadow and more light on a face that
// is turned away. The luma and the mask cover the photo; without them, only the face's outline counts.
LightLevels fitLight(LightLevels wanted, const Face& face, ConstPlane luma, const Mask& skin);

}  // namespace kelo
