#include "engines/skin_color/lab/skin_target.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engines/skin_color/lab/tone_curve.h"

namespace kelo {
namespace {

constexpr float kDegree = std::numbers::pi_v<float> / 180;

// The step towards a target at this distance. It is largest at half the limit: skin that is farther away keeps more of
// its own colour.
float stepTowards(float distance, float limit, float strength) {
  const float x = std::abs(distance), turn = 0.9f * limit;
  const float step = x < turn ? x - x * x / limit : turn - 0.81f * limit;
  return std::copysign(strength * step, distance);
}

// Chroma that looks equally saturated at every lightness.
float chromaAt(float lightness, float saturation) {
  if (lightness <= 50) return (lightness + 36) * saturation / 86;
  return (108 - std::min(lightness, 70.0f)) * saturation / 58;
}

}  // namespace

void setTarget(const SkinColorParam& wanted, int64_t levelL, LabFace& face) {
  constexpr float kChromaLimit = 15, kHueLimit = 40;
  const float strength = static_cast<float>(std::clamp(wanted.iLevelH, 0, 100)) / 100;
  face.targetL = ToneCurve(face, levelL)(face.skinL);

  const float chroma = std::hypot(face.skinA, face.skinB);
  const float wantedChroma = std::max(chromaAt(face.targetL, 100 * wanted.fTargetS), 0.0f);
  const float newChroma = chroma + stepTowards(wantedChroma - chroma, kChromaLimit, strength);

  const float hue = std::atan2(face.skinB, face.skinA) / kDegree;
  const float newHue = hue + stepTowards(100 * wanted.fTargetH - hue, kHueLimit, strength);

  face.targetA = newChroma * std::cos(newHue * kDegree);
  face.targetB = newChroma * std::sin(newHue * kDegree);
  face.colorStrength = 1;
}

bool isPlausible(const LabFace& face) {
  const auto within = [](float limit, float a, float b) { return std::abs(a) <= limit && std::abs(b) <= limit; };
  return within(70, face.skinA, face.skinB) && within(50, face.targetA, face.targetB);
}

}  // namespace kelo
