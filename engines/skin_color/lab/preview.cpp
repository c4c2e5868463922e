/*
 * Keeps the skin of a running preview steady by measuring only some frames and blending each
 * result into the one before. frames_ drives both the choice of frames and the blending, while
 * withFaces_ drives the fade. It passes 0 only after a successful measurement, so the first wish
 * and the first result are taken over whole.
 */
#include "engines/skin_color/lab/preview.h"

#include <algorithm>
#include <utility>

#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/lab/measure.h"

namespace kelo {
namespace {

// A preview follows what it measures slowly.
template <class T>
void follow(const T& measured, T& current) {
  // Each measurement closes about a fifth of the gap, so after four of them some 42 percent of it
  // is left.
  constexpr int kNew = 50, kOld = 206;
  current = static_cast<T>((measured * kNew + current * kOld) / (kNew + kOld));
}
template <class T, size_t kCount>
void follow(const std::array<T, kCount>& measured, std::array<T, kCount>& current) {
  for (size_t i = 0; i < kCount; ++i) follow(measured[i], current[i]);
}

void follow(const LabFace& measured, LabFace& current) {
  const auto followAll = [&](auto... members) { (follow(measured.*members, current.*members), ...); };
  using State = LabFace;
  followAll(&State::shadowLimit, &State::highlightLimit, &State::targetA, &State::targetB, &State::colorStrength,
            &State::targetL, &State::skinA, &State::skinB, &State::lumaMin, &State::lumaLow, &State::lumaHigh,
            &State::lumaMax, &State::histogramL, &State::histogramC, &State::lightMapLevel, &State::toneLevel);
  current.skinL = measured.skinL;
}

}  // namespace

void LabPreview::want(const SkinColorParam& param) {
  if (frames_ > 0)
    followPreview(param, wanted_, true);
  else
    wanted_ = param;
}

bool LabPreview::advance(bool hasFaces) {
  constexpr int kFadeFrames = 30;
  // With faces from the start, frames 0, 1 and 2 are due with factors 0, 1/30 and 2/30, frame 3 is
  // skipped, and frame 4 has 4/30.
  const bool isDue = frames_ < 3 || frames_ % 4 == 0;
  if (isDue) skin_.levelFactor = static_cast<float>(withFaces_) / kFadeFrames;
  withFaces_ = std::clamp<int64_t>(withFaces_ + (hasFaces ? 1 : -1), 0, kFadeFrames);
  if (!isDue) ++frames_;
  return isDue && hasFaces;
}

Status LabPreview::measure(const VImage& image, Faces faces) {
  if (!advance(!faces.empty())) return {};
  LabSkin now;
  KELO_RETURN_IF_ERROR(measureSkin({.image = image, .faces = faces, .isPreview = true}, {&wanted_, 1}, now));
  if (frames_++ > 0) {
    follow(now.states[0], skin_.states[0]);
    follow(now.zooms, skin_.zooms);
  } else {
    // advance() has just set the factor in skin_, and the move below would overwrite it.
    now.levelFactor = skin_.levelFactor;
    skin_ = std::move(now);
  }
  return {};
}

}  // namespace kelo
