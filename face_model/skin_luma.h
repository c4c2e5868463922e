// How bright the skin of a photo is.
#pragma once

#include <algorithm>

#include "imagelib/base/mask.h"
#include "imagelib/base/point.h"
#include "imagelib/base/saturate.h"

namespace kelo {

// The luma of a photo where its mask, which covers all of it, has any skin.
class SkinLuma {
 public:
  SkinLuma(ConstPlane luma, const Mask& skin)
      : luma_(luma), skin_(skin.samples), none_(static_cast<uint8_t>(255 - skin.subject)) {}

  // Calls visit(luma) for the skin's pixels in a rectangle, right and bottom included, on a grid of at most so many
  // points a side.
  template <class Visit>
  void forSkin(const VRECT& rect, int most, Visit&& visit) const {
    const int left = std::max(rect.left, 0), right = std::min(rect.right, luma_.width - 1);
    const int top = std::max(rect.top, 0), bottom = std::min(rect.bottom, luma_.height - 1);
    const int stepX = (right - left) / most + 1, stepY = (bottom - top) / most + 1;
    for (int y = top; y <= bottom; y += stepY) {
      const uint8_t* skin = skin_.row(static_cast<int>(int64_t{y} * skin_.height / luma_.height));
      for (int x = left; x <= right; x += stepX)
        if (skin[int64_t{x} * skin_.width / luma_.width] != none_) visit(luma_.row(y)[x]);
    }
  }

  // Of a square, without what is too dark for lit skin; 0 without any.
  float meanAround(PointF centre, float radius) const {
    constexpr int kMost = 64, kLit = 81;
    const VRECT square = {saturate<int>(centre.x - radius), saturate<int>(centre.y - radius),
                          saturate<int>(centre.x + radius), saturate<int>(centre.y + radius)};
    float sum = 0, count = 0;
    forSkin(square, kMost, [&](uint8_t luma) {
      if (luma >= kLit) sum += luma, ++count;
    });
    return count > 0 ? sum / count : 0;
  }

 private:
  ConstPlane luma_, skin_;
  uint8_t none_;  // what the mask has elsewhere
};

}  // namespace kelo
