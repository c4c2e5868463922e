// Measures the colour of skin under a mask.
#pragma once

#include <span>
#include <vector>

#include "engines/skin_color/hsv/tuning.h"

namespace kelo {

// Two points of a face's contour, in pixels of the image. The skin on both sides of the line between them is compared.
struct SplitLine {
  Pixel from, to;
};

struct SkinMeasurement {
  Hsv median = {};
  float evenness = 1;  // 1 when both sides of the split line have one hue, 0 when their hues differ widely
  std::vector<Hsv> samples;
};

// The mask has the size of the NV21 image. `tune` takes what needs no target. Skin too dark or too bright to show its
// colour doesn't count; without any other the call ends with kNoSkin.
inline constexpr int64_t kNoSkin = -100;
Status measureColor(const VImage& nv21, ConstPlane mask, const SplitLine* split, HsvTune& tune, SkinMeasurement& skin);

// `tune` takes the shares of the skin that lie off the target, and its extremes.
void compareWithTarget(std::span<const Hsv> samples, const Hsv& target, HsvTune& tune);

}  // namespace kelo
