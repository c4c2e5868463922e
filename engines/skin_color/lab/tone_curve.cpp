/*
 * Decides how far the skin of a face may be brightened at its dark and bright ends, and builds the
 * curve for it. setToneLimits() has to run first, since the constructor reads the limits it stores
 * in the face. The curve is a line between two parabolas, each of which meets it with the same
 * value and slope, so no edge shows.
 */
#include "engines/skin_color/lab/tone_curve.h"

#include <algorithm>
#include <cmath>

namespace kelo {
namespace {

// 1 in the centre of an ellipse with these half axes, 0 on its edge and outside.
float domeAt(float x, float halfWidth, float y, float halfHeight) {
  const float u = x / halfWidth, v = y / halfHeight;
  return std::sqrt(std::max(1 - u * u - v * v, 0.0f));
}

}  // namespace

void setToneLimits(LabFace& face) {
  const auto darkest = static_cast<float>(face.lumaMin), dark = static_cast<float>(face.lumaLow);
  const auto bright = static_cast<float>(face.lumaHigh), brightest = static_cast<float>(face.lumaMax);
  face.shadowLimit = 3.5f + 3.5f * domeAt(std::max(darkest - 4, 0.0f), 41, std::max(dark - darkest - 10, 0.0f), 50);
  const float glow = 0.7f * domeAt(100 - brightest, 36, brightest - bright, 14);
  // At least 1 more than the shadows get, which keeps the slope of the line above 1. Lumas of 0,
  // 0, 100 and 100 give 15 * 0.51 = 7.65, which is raised to 7 + 1 = 8.
  face.highlightLimit = std::max(15 * (1 - glow * glow), face.shadowLimit + 1);
}

ToneCurve::ToneCurve(const LabFace& face, int64_t level) {
  const auto darkest = static_cast<float>(face.lumaMin), dark = static_cast<float>(face.lumaLow);
  const auto brightest = static_cast<float>(face.lumaMax);
  const float share = static_cast<float>(std::clamp<int64_t>(level, 0, 100)) / 100;
  // All pieces stay the identity here. Skin of a single luma would also divide by zero below.
  if (share == 0 || darkest >= brightest || dark > brightest) return;

  const float lift = share * face.shadowLimit, top = brightest + share * face.highlightLimit;
  const float slope = (top - darkest - lift) / (brightest - darkest);
  line_ = {0, slope, top - slope * brightest};

  low_ = dark;
  if (low_ > 0) {
    // Chosen so that the parabola is `lift` at 0 and touches the line at `low_`.
    const float bend = (lift - line_.constant) / (low_ * low_);
    shadows_ = {bend, slope - 2 * bend * low_, lift};
  }
  // Where the line gets too close to white, the bend begins earlier: else highlights would turn back and lose their
  // shape.
  const float latest = 2 * (100 - line_.constant) / slope - 100;
  // Up to `latest`, the parabola still rises when it reaches 100. The start must not fall below
  // `low_`, or the pieces would overlap.
  high_ = std::max(std::min(brightest - 0.15f * (brightest - dark), latest), low_);
  if (high_ < 100) {
    const float rest = 100 - high_;
    const float bend = (100 - line_(high_) - slope * rest) / (rest * rest);
    const float start = slope - 2 * bend * high_;
    highlights_ = {bend, start, 100 - 10000 * bend - 100 * start};
  }
}

float ToneCurve::operator()(float lightness) const {
  const float x = std::clamp(lightness, 0.0f, 100.0f);
  // The shadows' parabola may dip below the identity; the maximum keeps skin from getting darker.
  const float y = x < low_ ? std::max(shadows_(x), x) : x > high_ ? highlights_(x) : line_(x);
  return std::clamp(y, 0.0f, 100.0f);
}

}  // namespace kelo
