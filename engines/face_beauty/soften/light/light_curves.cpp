/*
 * Measures how light the skin is and derives two tone curves from it, one that brightens and one
 * that darkens, both towards the same middle level. toneCurve turns a few points into a table of
 * 256 levels and is used for both. Separately, fadeInExtremeLight scales a mask down in place
 * where the luma below it is very dark or very bright.
 */
#include "engines/face_beauty/soften/light/light_curves.h"

#include <algorithm>

#include "imagelib/base/histogram.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/masks/mask_bounds.h"
#include "imagelib/resize/mask_rows.h"
#include "imagelib/warp/curve.h"

namespace kelo {
namespace {

constexpr int kWhite = 255;

ToneCurve unchanged() {
  ToneCurve curve;
  for (int i = 0; i <= kWhite; ++i) curve[i] = static_cast<float>(i);
  return curve;
}

Status towards(int from, int to, ToneCurve& curve) {
  // Set before anything can fail, so the curve is usable even with an error. A `from` of 0 or 255
  // would share its x with an end point, so the curve stays unchanged then.
  curve = unchanged();
  return from <= 0 || from >= kWhite ? Status()
                                     : toneCurve({{0, 0}, {from, std::min(to, kWhite)}, {kWhite, kWhite}}, curve);
}

// 0 in deep shadow and glaring light, 1 in between.
float weightOf(int luma) {
  constexpr float kDark = 50, kMidDark = 107, kMidBright = 173, kBright = 230.5f;
  const auto value = static_cast<float>(luma);
  // Between 107 and 173 the quotient is negative and clamps to 0, which gives weight 1. Luma 78
  // gives 29 / 57, about 0.51, and so a weight of about 0.74.
  const float off = std::clamp(
      value < kMidDark ? (kMidDark - value) / (kMidDark - kDark) : (value - kMidBright) / (kBright - kMidBright), 0.0f,
      1.0f);
  return 1 - off * off;
}

}  // namespace

Status toneCurve(std::initializer_list<Pixel> points, ToneCurve& curve) {
  std::array<PointF, 256> samples;
  KELO_RETURN_IF_ERROR(sampleCurve(nullptr, {points.begin(), points.size()}, samples));
  const auto [lastX, lastY] = points.end()[-1];  // isn't among the samples
  const PointF last = {static_cast<float>(lastX), static_cast<float>(lastY)};
  size_t next = 0;
  for (int i = 0; i <= kWhite; ++i) {
    const auto level = static_cast<float>(i);
    while (next < samples.size() && samples[next].x < level) ++next;
    if (next == 0) {
      curve[i] = samples[0].y;
    } else {
      const PointF from = samples[next - 1], to = next < samples.size() ? samples[next] : last;
      // The earlier sample lies below the level and the later one doesn't, so the divisor is above
      // 0 as long as the last point is at 255.
      curve[i] = from.y + (to.y - from.y) * (level - from.x) / (to.x - from.x);
    }
  }
  return {};
}

Status measureLightCurves(const VImage& frame, const VBLK& mask, LightCurves& curves) {
  KELO_TIME_STAGE(beautyLog, "GenLightCurve time is ");
  constexpr int kStep = 8, kNearlyFull = 201;
  const Plane luma = plane(frame);
  const VRECT box = boundsOf(plane(mask), luma.width, luma.height);
  // Starts on a multiple of 8: a box from 13 to 50 gives left 8 and count 6, so columns 8 to 48.
  const int left = box.left / kStep * kStep, count = (box.right - left + kStep - 1) / kStep;
  MaskRows rows(mask,
                {.left = left, .width = count, .frameWidth = luma.width, .frameHeight = luma.height, .step = kStep});
  Histogram skin;
  for (int y = box.top / kStep * kStep; y < box.bottom; y += kStep)
    if (const uint8_t* weight = rows.row(y))
      for (int x = 0; x < count; ++x)
        if (weight[x] >= kNearlyFull) skin.add(luma.row(y)[left + x * kStep]);
  const int middle = skin.fromBelow(0.55);
  KELO_RETURN_IF_ERROR(towards(skin.fromBelow(0.3), middle, curves.brightening));
  return towards(skin.fromBelow(0.7), middle, curves.darkening);
}

void fadeInExtremeLight(const VImage& frame, const VBLK& mask) {
  const Plane luma = plane(frame), weights = plane(mask);
  for (int y = 0; y < weights.height; ++y) {
    // Takes the luma at the middle of each mask pixel: a mask 4 high on 16 rows reads rows 2, 6,
    // 10 and 14.
    const uint8_t* under = luma.row((2 * y + 1) * luma.height / (2 * weights.height));
    uint8_t* row = weights.row(y);
    for (int x = 0; x < weights.width; ++x)
      row[x] = static_cast<uint8_t>(
          static_cast<float>(row[x]) * weightOf(under[(2 * x + 1) * luma.width / (2 * weights.width)]) + 0.5f);
  }
}

}  // namespace kelo
