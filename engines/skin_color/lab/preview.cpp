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
  constexpr int kNew = 50, kOld = 206;
  current = static_cast<T>((measured * kNew + current * kOld) / (kNew + kOld));
}
template <class T, size_t kCount>
void follow(const std::array<T, kCount>& measured, std::array<T, kCount>& current) {
  for (size_t i = 0; i < kCount; ++i) follow(measured[i], current[i]);
}

void follow(const SkinColorLabFaceState& measured, SkinColorLabFaceState& current) {
  const auto followAll = [&](auto... members) { (follow(measured.*members, current.*members), ...); };
  using State = SkinColorLabFaceState;
  followAll(&State::fShadowLimit, &State::fHighlightLimit, &State::fTargetA, &State::fTargetB, &State::fABStrength,
            &State::fTargetL, &State::fSkinA, &State::fSkinB, &State::lLumaMin, &State::lLumaLow, &State::lLumaHigh,
            &State::lLumaMax, &State::alHistL, &State::alHistC, &State::lLightMapLevel, &State::lToneLevel);
  current.fSkinL = measured.fSkinL;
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
  const bool isDue = frames_ < 3 || frames_ % 4 == 0;
  if (isDue) skin_.fLevelFactor = static_cast<float>(withFaces_) / kFadeFrames;
  withFaces_ = std::clamp<int64_t>(withFaces_ + (hasFaces ? 1 : -1), 0, kFadeFrames);
  if (!isDue) ++frames_;
  return isDue && hasFaces;
}

Status LabPreview::measure(const VImage& image, Faces faces) {
  if (!wanted_.bEnabled || !advance(!faces.empty())) return {};
  LabSkin now;
  KELO_RETURN_IF_ERROR(measureSkin({.image = image, .faces = faces, .isPreview = true}, {&wanted_, 1}, now));
  if (frames_++ > 0) {
    follow(now.states[0], skin_.states[0]);
    follow(now.zooms, skin_.zooms);
  } else {
    now.fLevelFactor = skin_.fLevelFactor;
    skin_ = std::move(now);
  }
  return {};
}

}  // namespace kelo
