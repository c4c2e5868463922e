// Where light and shadow belong on a face, so that it looks like one: light on what stands out, shadow beside it.
#pragma once

#include <cstdint>
#include <vector>

#include "imagelib/base/plane.h"

namespace kelo {

// Pairs of light and shadow on the upper part of the standard face's canvas, over which heads have their texture
// coordinates.
struct LightTemplate {
  static constexpr int kWidth = 400, kHeight = 480;

  std::vector<uint8_t> pairs;

  ConstPlane rows() const { return {pairs.data(), 2 * kWidth, kHeight, 2 * kWidth}; }
};

// Drawn when it is first asked for.
const LightTemplate& lightTemplate();

}  // namespace kelo
