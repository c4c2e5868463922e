// The curve that brightens the skin of one face: a line, bent at both ends so that black and white stay where they are.
#pragma once

#include "engines/skin_color/skin_color.h"
#include "imagelib/base/level_curve.h"

namespace kelo {

// The ends of the curve, from how the luma of the skin spreads: flat light is lifted further.
void setToneLimits(LabFace& face);

class ToneCurve {
 public:
  // Levels are 0 to 100. At 0, and for skin of a single luma, every lightness stays.
  ToneCurve(const LabFace& face, int64_t level);
  // Lightness is 0 to 100, and so is the result.
  float operator()(float lightness) const;

 private:
  float low_ = 0, high_ = 100;  // where the line begins and ends
  static constexpr Parabola kUnchanged = {.slope = 1};
  Parabola shadows_ = kUnchanged, line_ = kUnchanged, highlights_ = kUnchanged;
};

}  // namespace kelo
