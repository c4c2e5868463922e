/*
 * Keeps one smoothed HsvSkin for a preview. measure takes each frame with measureSkin and lets
 * follow blend it into the last result by 20 parts in 256; want blends a changed wish in the same
 * way once a frame has been measured. Before that, wish and skin are taken over unblended.
 */
#include "engines/skin_color/hsv/preview.h"

#include <algorithm>
#include <utility>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/measure.h"

namespace kelo {
namespace {

// A preview follows each frame by this share only.
constexpr int kNew = 20, kAll = 256;

float followed(float before, float now) { return (before * (kAll - kNew) + now * kNew) / kAll; }

// From 40 towards 80: (80 * 20 + 40 * 236) / 256 = 43.1, stored as 43.
int64_t followed(int64_t before, float now) {
  return static_cast<int64_t>((now * kNew + static_cast<float>(before * (kAll - kNew))) / kAll);
}

}  // namespace

void HsvPreview::want(const SkinColorParam& param) {
  if (measured_ > 0)
    followPreview(param, wanted_, false);
  else
    wanted_ = param;
}

void HsvPreview::follow(HsvSkin now) {
  constexpr float kFurthest = 0.1f;
  const Hsv before = skin_.color;
  const float hue = std::clamp(now.color.h, before.h - kFurthest, before.h + kFurthest);
  now.color = {followed(before.h, hue), followed(before.s, now.color.s), followed(before.v, now.color.v)};
  // The levels follow from the blended colour, so that has to be set first. skin_ must keep the
  // last frame's levels until all three are blended.
  const Hsv levels = levelsFor(now, wanted_);
  now.tune.levelH = followed(skin_.tune.levelH, levels.h);
  now.tune.levelS = followed(skin_.tune.levelS, levels.s);
  now.tune.levelV = followed(skin_.tune.levelV, levels.v);
  skin_ = std::move(now);
}

Status HsvPreview::measure(const VImage& image, Faces faces, const Mask& skin) {
  if (measured_ == 0) skin_.color = {wanted_.fTargetH, wanted_.fTargetS, wanted_.fTargetV};
  // The correction fades in and out with the faces.
  constexpr int64_t kFading = 60;
  withFaces_ = std::clamp<int64_t>(withFaces_, 0, kFading);
  const float factor = static_cast<float>(withFaces_) / kFading;
  skin_.tune.levelFactor = factor;
  withFaces_ += faces.empty() ? -1 : 1;
  // The last skin stays, and only its factor fades.
  if (faces.empty()) return {};

  // Measured aside, so that a failure leaves colour, levels and mask of skin_ untouched.
  HsvSkin now;
  KELO_RETURN_IF_ERROR(measureSkin({.image = image, .faces = faces, .skin = skin, .isPreview = true}, wanted_, now));
  now.tune.levelFactor = factor;
  if (measured_++ > 0)
    follow(std::move(now));
  else
    skin_ = std::move(now);
  return {};
}

}  // namespace kelo
