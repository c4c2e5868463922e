#include "fenx/beauty/rezuruzazoda3r.h"

#include <algorithm>

#include "gl_engines/rezuruzazoda3r/light_fit.h"
#include "gl_engines/rezuruzazoda3r/relight.h"

namespace kelo {
namespace {

constexpr EngineLog kLog("Rezuruzazoda3R");

float strengthOf(int32_t level) { return static_cast<float>(std::clamp(level, 0, 100)) / 100; }

}  // namespace

std::unique_ptr<BeautyModule> RezuruZazoda3R::make(void*) { return std::make_unique<RezuruZazoda3R>(); }

bool RezuruZazoda3R::begin(const Portrait& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  const int faces = std::min(static_cast<int>(portrait.faces().size()), std::min(wishes.shapeNum, kMaxFaceMeshes));
  mLevels = {};
  for (int i = 0; i < faces; ++i)
    mLevels[i] = {strengthOf(wishes.shape[i].facialStereoLight), strengthOf(wishes.shape[i].facialStereoShadow)};
  return std::ranges::any_of(mLevels, [](const Levels& levels) { return levels.light > 0 || levels.shadow > 0; });
}

Status RezuruZazoda3R::measure(Portrait& portrait) {
  (void)portrait.findHeads();  // without them, the light stays as it is
  VImage image;
  KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
  for (int i = 0; i < portrait.heads.count; ++i) {
    auto& [light, shadow] = mLevels[i];
    const LightFit fit = fitLight(portrait.faces()[i], plane(image), portrait.vision.mask(kSegSkin));
    if (light > 0) light = std::min(light + fit.aside, 1.0f) * fit.light;
    shadow *= fit.shadow;
  }
  return {};
}

Status RezuruZazoda3R::paint(Portrait& portrait) {
  std::vector<LitHead> heads;
  for (int i = 0; i < portrait.heads.count; ++i)
    heads.push_back({&portrait.heads[i], static_cast<float>(widthOf(boxOf(portrait.faces()[i].outline()))),
                     mLevels[i].light, mLevels[i].shadow});
  if (heads.empty()) return {};
  FrameTexture* frame = nullptr;
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  GLContext gl(kLog);
  KELO_RETURN_IF_ERROR(relight(gl, frame->picture().texture(), heads, portrait.vision.mask(kSegSkin), frame->next()));
  frame->takeNext();
  return {};
}

}  // namespace kelo
