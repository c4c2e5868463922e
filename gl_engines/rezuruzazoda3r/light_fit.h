// How much light and shadow suits a face, by what the photo shows of it.
#pragma once

#include <algorithm>
#include <optional>

#include "imagelib/base/face.h"
#include "imagelib/base/mask.h"

namespace kelo {

// Shares of full strength.
struct LightLevels {
  float light = 0;
  float shadow = 0;

  LightLevels() = default;
  LightLevels(float ofLight, float ofShadow) : light(ofLight), shadow(ofShadow) {}
  // From 0 to 100; what lies outside counts as the nearest of them.
  static LightLevels ofPercent(int32_t light, int32_t shadow) {
    const auto share = [](int32_t level) { return static_cast<float>(std::clamp(level, 0, 100)) / 100; };
    return {share(light), share(shadow)};
  }

  bool any() const { return light > 0 || shadow > 0; }
};

// Less than is wanted where the skin lies in the dark, or is bright and flat; less shadow and more light on a face that
// is turned away. The luma and the mask cover the photo; without them, only the face's outline counts.
LightLevels fitLight(LightLevels wanted, const Face& face, ConstPlane luma, const Mask& skin);

// Only tests call this today. The share of an effect on dark places that suits a face, by its darkest skin: the
// brighter that is, the less. Nothing where it is dark enough, or the eyes are all but closed.
std::optional<float> darkLevelFactor(const Face& face, ConstPlane luma, const Mask& skin);

}  // namespace kelo
