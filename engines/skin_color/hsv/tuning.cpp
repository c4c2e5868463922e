/*
 * Turns the way from the measured skin to the target into curves and adds what they give to each
 * pixel. Each curve is kept as its difference from the identity, so a pixel gains zoom times mask
 * weight times that difference. Hue and saturation have a plain and a shaped curve, between which
 * luma and the pixel's own colour choose. tunePart walks the rows of a band, tune cuts a row into
 * strips and tuneStrip does the arithmetic, pixel by pixel, so that neither strips nor bands show.
 */
#include "engines/skin_color/hsv/tuning.h"

#include <algorithm>
#include <cmath>

namespace kelo {
namespace {

constexpr float kLeastWay = 1e-4f;  // a shorter one needs no curve

float squared(float x) { return x * x; }
float clamped(float x, float low, float high) { return std::min(std::max(x, low), high); }

// The curves need their places strictly between 0 and 1 and apart from each other; otherwise the
// callers add the same way to every value.
bool hasCurve(float measured, float target) {
  return std::min(measured, target) > 0 && std::max(measured, target) < 1 && std::abs(target - measured) > kLeastWay;
}

// Towards higher values. Those near 0 gain all, those near 1 nothing.
GainCurve rise(float measured, float target, float slopeLoss) {
  const float way = target - measured;
  // At shape 0 everything up to the target moves by the full way. At shape 1 measured skin goes
  // 0.8 of it and skin already at the target 0.2: on the way from 0.55 to 0.56, 0.55 becomes
  // 0.558.
  const auto points = [=](float shape) {
    return GainCurve::Points<4>{{{0, way},
                                 {measured, measured + (1 - 0.2f * shape) * way},
                                 {target, target + (1 - 0.8f * shape) * way},
                                 {1, 1}}};
  };
  return GainCurve(points(0), points(1), 1, 1 - slopeLoss);
}

GainCurve hueCurve(float measured, float target) {
  const float way = target - measured;
  if (!hasCurve(measured, target)) return GainCurve(way);
  const float slopeLoss = along({{0, 0}, {0.006f, 0.15f}, {0.01f, 0.3f}}, std::abs(way));
  if (way > 0) return rise(measured, target, slopeLoss);
  // The mirror of a rise: the plain curve moves all from the target up by the full way, and 0
  // stays at 0. The measured place is now the third point, hence the slope at index 2.
  const auto points = [=](float shape) {
    return GainCurve::Points<4>{{{0, 0},
                                 {target, target + (1 - 0.8f * shape) * way},
                                 {measured, measured + (1 - 0.2f * shape) * way},
                                 {1, 1 + way}}};
  };
  return GainCurve(points(0), points(1), 2, 1 - slopeLoss);
}

GainCurve saturationCurve(float measured, float target) {
  const float way = target - measured;
  if (!hasCurve(measured, target)) return GainCurve(way);
  const float slopeLoss = along({{0, 0}, {0.008f, 0.1f}, {0.015f, 0.2f}}, std::abs(way));
  if (way > 0) return rise(measured, target, slopeLoss);
  // The plain curve here is the line x + way, so every saturation loses the same. The shaped one
  // takes 0.9 of the way at the measured place, 0.4 at the target and 0.1 at 0.
  const auto points = [=](float shape) {
    return GainCurve::Points<4>{{{0, (1 - 0.9f * shape) * way},
                                 {target, target + (1 - 0.6f * shape) * way},
                                 {measured, measured + (1 - 0.1f * shape) * way},
                                 {1, 1 + way}}};
  };
  return GainCurve(points(0), points(1), 2, 1 - slopeLoss);
}

// Where much of the skin is already paler than the target, all of it loses the same saturation.
float saturationShape(const Hsv& way, float ratioLowHS) {
  if (way.s >= 0) return 1;
  const float moved = along({{0, 0}, {0.0015f, 0.05f}, {0.008f, 1}}, std::abs(way.h));
  // With a hue that moves by 0.008, a ratio of 0.05 gives 0.5 and one of 0.1 gives 0; with a hue
  // that stays, the result is 1 at any ratio.
  return along({{0.01f, 1}, {0.05f, 1 - 0.5f * moved}, {0.09f, 1 - 0.92f * moved}, {0.1f, 1 - moved}}, ratioLowHS);
}

}  // namespace

GainCurve::GainCurve(const Points<3>& points, size_t sloped, float slope)
    : firstEnd_(points[1].x), secondEnd_(points[2].x) {
  const auto pieces = smoothThrough(points, sloped, slope);
  plain_ = {pieces[0], pieces[1], pieces[1]};
  for (Parabola& piece : plain_) piece.slope -= 1;
}

GainCurve::GainCurve(const Points<4>& points, size_t sloped, float slope)
    : firstEnd_(points[1].x), secondEnd_(points[2].x), plain_(smoothThrough(points, sloped, slope)) {
  for (Parabola& piece : plain_) piece.slope -= 1;
}

GainCurve::GainCurve(const Points<4>& plain, const Points<4>& shaped, size_t sloped, float slope)
    : GainCurve(plain, sloped, 1) {
  shaping_ = smoothThrough(shaped, sloped, slope);
  for (size_t i = 0; i < shaping_.size(); ++i) {
    shaping_[i].square -= plain_[i].square;
    // plain_ has already lost 1 from its slope and the shaped curve hasn't, so the 1 is taken off
    // here to get the difference of the two curves.
    shaping_[i].slope -= plain_[i].slope + 1;
    shaping_[i].constant -= plain_[i].constant;
  }
}

HsvTuning::HsvTuning(const Hsv& measured, const Hsv& target, const Hsv& zoom, float ratioLowHS)
    : target_(target),
      zoom_(zoom),
      way_{target.h - measured.h, target.s - measured.s, target.v - measured.v},
      hue_(hueCurve(measured.h, target.h)),
      saturation_(saturationCurve(measured.s, target.s)),
      saturationShape_(saturationShape(way_, ratioLowHS)) {
  if (way_.v <= 0) return;  // values are only raised
  if (measured.v > 0 && measured.v < 1) {
    constexpr float kSlope = 0.9f;
    valuePeak_ = measured.v;
    // From 0.6 to 0.63 the lower parabola is -0.25 x² + 1.2 x, so that 0.4 becomes 0.44; 0 and 1
    // stay where they are.
    value_ = smoothThrough<3>({{{0, 0}, {measured.v, target.v}, {1, 1}}}, 1, kSlope);
    for (Parabola& piece : value_) piece.slope -= 1;
  } else {
    value_.fill({.constant = way_.v});
  }
}

HsvTuning::HsvTuning(const HsvSkin& skin, const SkinColorParam& target, float share)
    : HsvTuning(skin.color, {target.fTargetH, target.fTargetS, target.fTargetV},
                {static_cast<float>(skin.tune.levelH) * skin.tune.levelFactor * share / 100,
                 static_cast<float>(skin.tune.levelS) * skin.tune.levelFactor * share / 100,
                 static_cast<float>(skin.tune.levelV) * skin.tune.levelFactor * share / 100},
                skin.tune.ratioLowHS) {}

void HsvTuning::tuneStrip(const float* __restrict amount, float* __restrict shape, int width, float* __restrict h,
                          float* __restrict s, float* __restrict v) const {
  const GainCurve hue = hue_, saturation = saturation_;
  const Hsv target = target_, zoom = zoom_;
  const bool pales = way_.s < 0;
  // A smooth curve can dip below the identity beyond the target, so gains are bounded to the
  // direction of the way. With saturation going from 0.3 to 0.32, a pixel at 0.45 would get about
  // -0.1; it gets 0.
  const float hueLow = way_.h < 0 ? -1 : 0, hueHigh = way_.h > 0 ? 1 : 0;
  const float saturationLow = way_.s < 0 ? -1 : 0, saturationHigh = way_.s > 0 ? 1 : 0;
  // Pixels of a lower hue than the target's change their saturation by up to so much more or less.
  const float hueSide = way_.s < 0 ? 0.15f : way_.s > 0 ? -0.15f : 0;
  for (int i = 0; i < width; ++i) {
    const float paler = target.s - s[i], lowerHue = std::max(target.h - h[i], 0.0f);
    const float near = clamped(paler * (1 / 0.015f), 0, 1);
    // Full from 0.015 below the target's saturation and 0.005 below its hue. Skin that is 0.02 too
    // pale, with a hue 0.01 too low, then gains 0.85 times 0.016, which is 0.0136.
    const float side = hueSide * near * (2 - near) * (1 - squared(1 - std::min(lowerHue * 200, 1.0f)));
    // The two pieces meet at 0.06 with 0.4, and the second stops at 0.6 from 0.1 on.
    const float reach = lowerHue < 0.06f ? squared(lowerHue) * (0.4f / 0.0036f) : std::min(5 * lowerHue + 0.1f, 0.6f);
    // Less shape means more of the plain curve, so when skin is made paler, pale pixels of a lower
    // hue lose more than the shaped curve alone would take.
    const float kept = pales ? shape[i] * (1 - clamped(50 * paler, 0, 1) * reach) : shape[i];

    const float toneGain = clamped(hue(h[i], kept), hueLow, hueHigh);
    const float paleGain = clamped(saturation(s[i], kept * saturationShape_), saturationLow, saturationHigh);
    const float tone = h[i] + zoom.h * amount[i] * toneGain;
    // Hue is a circle: 1.02 becomes 0.02. One turn is enough while zoom and amount are at most 1,
    // as the gain is bounded to 1.
    h[i] = tone < 0 ? tone + 1 : tone > 1 ? tone - 1 : tone;
    s[i] = clamped(s[i] + zoom.s * (1 + side) * amount[i] * paleGain, 0, std::max(s[i], 1.0f));
  }
  const float peak = valuePeak_;
  const Parabola darker = value_[0], brighter = value_[1];
  for (int i = 0; i < width; ++i) {
    const float gain = v[i] <= peak ? darker(v[i]) : brighter(v[i]);
    // With a short way and a slope of 0.9 the curve can dip below the identity; without the
    // absolute value such pixels would get darker.
    v[i] = std::min(v[i] + zoom.v * amount[i] * std::abs(gain), std::max(v[i], 1.0f));
  }
}

void HsvTuning::tune(const uint8_t* luma, const uint8_t* weights, int width, float* h, float* s, float* v) const {
  constexpr float kGlaring = 180, kWhite = 205;
  float amount[kStrip], shape[kStrip];
  for (int x = 0; x < width; x += kStrip) {
    const int count = std::min(width - x, kStrip);
    for (int i = 0; i < count; ++i) {
      // 1 up to a luma of 180 and 0 from 205 on; 190 gives 1 - 0.4², which is 0.84.
      shape[i] = 1 - squared(clamped((static_cast<float>(luma[x + i]) - kGlaring) * (1 / (kWhite - kGlaring)), 0, 1));
      // A weight of 255 gives 255/256, a little short of the 1 used without weights.
      amount[i] = weights ? static_cast<float>(weights[x + i]) * (1 / 256.0f) : 1;
    }
    tuneStrip(amount, shape, count, h + x, s + x, v + x);
  }
}

// luma and hsv start with the band's own first row, while the mask is placed by the part, so the
// part has to say where in the frame the band lies.
void tunePart(const HsvTuning& tuning, const FramePart& part, ConstPlane luma, const VBLK* mask, const HsvPlanes& hsv) {
  if (!tuning.any()) return;
  if (!mask || !mask->pu8Data) {
    for (int y = 0; y < hsv.h.height; ++y)
      tuning.tune(luma.row(y), nullptr, hsv.h.width, hsv.h.row(y), hsv.s.row(y), hsv.v.row(y));
    return;
  }
  MaskRows weights(*mask, part);
  for (int y = 0; y < hsv.h.height; ++y)
    if (const uint8_t* row = weights.row(y))
      tuning.tune(luma.row(y), row, hsv.h.width, hsv.h.row(y), hsv.s.row(y), hsv.v.row(y));
}

}  // namespace kelo
