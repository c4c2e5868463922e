/*
 * Runs the makeup engine for heads and bright eyes in the three steps of a module. The first step,
 * begin, notes what the settings ask for and announces the eyes that will be brightened. Then
 * measure loads the templates of the current look, finds heads and copies the levels that flat
 * makeup left in the portrait; paint joins outlines, heads and levels by face index and draws on
 * the picture's texture. The members filled by begin and measure are good for one frame, while the
 * templates stay until the look's edition changes.
 */
#include "fenx/beauty/dideze3d.h"

#include <algorithm>
#include <atomic>

namespace kelo {
namespace {

bool asksForLayers(const KeloFenxMakeup& wishes) {
  return std::max({wishes.lightLip3D, wishes.lightFaceWhole3D, wishes.eyelash3D, wishes.warp3D}) > 0;
}

// A graphics processor that was there once stays; one that is missing may only be short of something.
bool canPaint() {
  // Shared by all instances. Only success is remembered, so each call tries again until a context
  // could once be made.
  static std::atomic<bool> could = false;
  if (!could) could = OffscreenContext().create().ok();
  return could;
}

}  // namespace

std::unique_ptr<BeautyModule> Dideze3D::make(void* pool) { return std::make_unique<Dideze3D>(pool); }

bool Dideze3D::begin(PortraitFrame& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  const int faces = std::min({static_cast<int>(portrait.faces().size()), wishes.makeupNum, kMaxFaceMeshes});
  // A negative makeupNum gives an empty span, not a huge size.
  const std::span given(wishes.makeup, static_cast<size_t>(std::max(faces, 0)));
  wantsHeads_ = std::ranges::any_of(given, asksForLayers);
  wantsArtwork_ = std::ranges::any_of(given, [](const KeloFenxMakeup& face) { return face.warp3D > 0; });
  const auto wantsBrightEyes = [](const KeloFenxMakeup& face) { return face.eyeBrighten > 0; };
  // The processor is looked for only when some face wants bright eyes, and once for all faces.
  const bool brightensEyes = std::ranges::any_of(given, wantsBrightEyes) && canPaint();
  if (brightensEyes) std::ranges::transform(given, portrait.hasBrightenedEyes.begin(), wantsBrightEyes);
  return wantsHeads_ || brightensEyes;
}

Status Dideze3D::measure(PortraitFrame& portrait) {
  KELO_RETURN_IF_ERROR(takeTemplates(portrait.look));
  covered_ = {};
  if (wantsArtwork_ && makeup_.has(MakeupPart::kArtwork))
    (void)portrait.reconstruct.process(portrait.faces(), portrait.picture.width(), portrait.picture.height(), covered_,
                                       OFRA_REBUILD_WHOLE_FACES);
  // Without any heads, only eyes are brightened.
  if (wantsHeads_ && covered_.count == 0) (void)portrait.findHeads();
  levels_ = {};
  for (size_t i = 0; i < std::min(portrait.makeupLevels.size(), levels_.size()); ++i) {
    levels_[i] = portrait.makeupLevels[i];
    // Eyes that begin didn't announce aren't brightened, for instance when no context could be
    // made.
    if (!portrait.hasBrightenedEyes[i]) levels_[i].brightEyes = {};
  }
  return {};
}

Status Dideze3D::takeTemplates(const MakeupLook& look) {
  if (edition_ == look.edition()) return {};
  // Stays 0 until all sets are taken. If one fails, a look with another edition than 0 is cleared
  // and taken afresh in the next measure instead of being kept by half.
  edition_ = 0;
  makeup_.clear();
  for (const TemplateSet& set : look.sets()) {
    const auto templates = set.templates();
    if (templates.empty() || templates[0].iIs3D != 1) continue;
    KELO_RETURN_IF_ERROR(makeup_.take(templates));  // memory may be there for the next frame
  }
  edition_ = look.edition();
  return {};
}

Status Dideze3D::paint(PortraitFrame& portrait) {
  std::vector<MadeUpFace> faces;
  // Heads made for artwork serve all layers of the frame; otherwise the portrait's shared heads
  // do.
  const FaceMeshes& heads = covered_.count > 0 ? covered_ : portrait.heads;
  const Faces found = portrait.faces();
  // Faces without irises are left out, so the place in the list may differ from the face's index,
  // which id keeps.
  for (int i = 0; i < std::min<int>(static_cast<int>(found.size()), kMaxFaceMeshes); ++i)
    if (found[i].hasIrises())
      faces.push_back({.outline = found[i].outline(),
                       .head = heads[i].empty() ? nullptr : &heads[i],
                       .levels = levels_[i],
                       .id = i});
  // Asked before the texture is fetched, so that a frame without work doesn't need one.
  if (!makeup_.hasWork(faces)) return {};
  FrameTexture* frame = nullptr;
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  MakeupSession session;
  return makeup_.paint(session, frame->picture().texture(), TextureColors::kRGB, faces, portrait.vision.mask(kSegSkin));
}

}  // namespace kelo
