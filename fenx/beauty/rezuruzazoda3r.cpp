/*
 * Lights faces on the graphics processor in three steps that need their order: levels are taken
 * from the wishes, fitted to each face's pixels and skin, then drawn onto the heads. The levels
 * stay in the module between the steps, and one index means the same person in wishes, faces,
 * heads and levels.
 */
#include "fenx/beauty/rezuruzazoda3r.h"

#include <algorithm>

#include "gl_engines/rezuruzazoda3r/relight.h"

namespace kelo {

std::unique_ptr<BeautyModule> RezuruZazoda3R::make(void*) { return std::make_unique<RezuruZazoda3R>(); }

bool RezuruZazoda3R::begin(PortraitFrame& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  const int faces = std::min(static_cast<int>(portrait.faces().size()), std::min(wishes.shapeNum, kMaxFaceMeshes));
  // The module may serve several frames, so levels of an earlier one have to go first.
  levels_ = {};
  for (int i = 0; i < faces; ++i)
    levels_[i] = LightLevels::ofPercent(wishes.shape[i].facialStereoLight, wishes.shape[i].facialStereoShadow);
  return std::ranges::any_of(levels_, &LightLevels::any);
}

Status RezuruZazoda3R::measure(PortraitFrame& portrait) {
  (void)portrait.findHeads();  // without them, the light stays as it is
  VImage image;
  KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
  for (int i = 0; i < portrait.heads.count; ++i)
    if (!portrait.heads[i].empty())
      levels_[i] = fitLight(levels_[i], portrait.faces()[i], plane(image), portrait.vision.mask(kSegSkin));
  return {};
}

Status RezuruZazoda3R::paint(PortraitFrame& portrait) {
  std::vector<LitHead> heads;
  for (int i = 0; i < portrait.heads.count; ++i)
    if (!portrait.heads[i].empty())
      heads.push_back(
          {&portrait.heads[i], static_cast<float>(widthOf(boxOf(portrait.faces()[i].outline()))), levels_[i]});
  // Asking for the texture would load the frame there, so this is settled before.
  if (std::ranges::none_of(heads, [](const LitHead& head) { return head.levels.any(); })) return {};
  FrameTexture* frame = nullptr;
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  RelightSession session;
  const LitPeople people = {heads, portrait.picture.width(), portrait.picture.height(), portrait.vision.mask(kSegSkin)};
  KELO_RETURN_IF_ERROR(relight(session, frame->picture().texture(), {}, people, frame->next()));
  // Reached only when relighting has succeeded, so a failure hands on no half drawn picture.
  frame->takeNext();
  return {};
}

}  // namespace kelo
