/*
 * Shifts hue, saturation and value of a part of the frame in place, weighted by the body mask.
 * Each channel gets one curve per call, built around the neck's own value, and add applies it row
 * by row. The curves' points hold a value before and after, while the curve returns the shift
 * between them.
 */
#include "engines/skin_color/consistency/body_tuning.h"

#include <algorithm>

namespace kelo {
namespace {

// Colours like the neck's gain most. A correction without a curve is the same for all.
GainCurve hueGain(float neck, float delta) {
  constexpr float kSlope = 0.7f;
  if (delta < 0 && neck > 0 && neck < 1) {
    // For a neck of 0.55, far is 0.91 and gets the whole delta, the neck 0.6 of it. A neck
    // strictly between 0 and 1 keeps the points in rising order.
    const float far = neck + 0.8f * (1 - neck);
    return GainCurve({{{0, 0}, {neck, neck + 0.6f * delta}, {far, far + delta}, {1, 1}}}, 2, kSlope);
  }
  if (delta > 0 && neck > 0 && neck < 1) {
    const float far = 0.2f * neck;
    return GainCurve({{{0, 0}, {far, far + delta}, {neck, neck + 0.6f * delta}, {1, 1}}}, 1, kSlope);
  }
  return GainCurve(delta);
}

GainCurve saturationGain(float neck, float delta) {
  if (delta >= 0 || neck <= 0 || neck >= 1) return GainCurve(delta);
  const GainCurve::Points<3> points = {{{0, 0.4f * delta}, {neck, neck + 0.65f * delta}, {1, 1 + delta}}};
  return GainCurve(points, 1, 0.6f);
}

GainCurve valueGain(float neck, float delta) {
  if (delta <= 0 || neck <= 0 || neck >= 1) return GainCurve(delta);
  // For a neck of 0.6, dark is 0.18 and gains 0.7 of the delta, the neck all of it.
  const float dark = 0.3f * neck;
  return GainCurve({{{0, 0}, {dark, dark + 0.7f * delta}, {neck, neck + delta}, {1, 1}}}, 2, 0.8f);
}

// Adds to a row what its mask and the curve say; never against the direction of the correction.
void add(const GainCurve& curve, float delta, float strength, const uint8_t* __restrict weights, int width,
         float* __restrict values) {
  // A delta of 0 makes both bounds 0, so the channel gets no shift.
  const float low = delta < 0 ? -1 : 0, high = delta > 0 ? 1 : 0, scale = strength / 256;
  for (int x = 0; x < width; ++x) {
    const float value = values[x], gain = std::min(std::max(curve(value), low), high);
    const float moved = value + static_cast<float>(weights[x]) * scale * gain;
    // A value already above 1 may stay there, but none is raised beyond 1.
    values[x] = std::min(std::max(moved, 0.0f), std::max(value, 1.0f));
  }
}

}  // namespace

void matchBodyToFace(const HsvBodyShift& param, const FramePart& part, const VBLK& mask, const HsvPlanes& hsv) {
  if (!param.any()) return;
  const auto& [neck, delta, strength] = param;
  const GainCurve hue = hueGain(neck.h, delta.h), saturation = saturationGain(neck.s, delta.s),
                  value = valueGain(neck.v, delta.v);
  MaskRows rows(mask, part);
  const int width = hsv.h.width;
  for (int y = 0; y < hsv.h.height; ++y) {
    const uint8_t* weights = rows.row(y);
    // A row without weights keeps its colours.
    if (!weights) continue;
    add(hue, delta.h, strength.h, weights, width, hsv.h.row(y));
    add(saturation, delta.s, strength.s, weights, width, hsv.s.row(y));
    add(value, delta.v, strength.v, weights, width, hsv.v.row(y));
  }
}

}  // namespace kelo
