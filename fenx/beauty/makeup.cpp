/*
 * Puts flat makeup on the faces of a portrait in three steps that build on each other. begin turns
 * the settings into levels for the engine and tells whether there is anything to do. measure
 * brings the engine's templates up to date, fits them to the faces and keeps the result in
 * entries_. paint draws these entries with the phone's library on the graphics processor, or lets
 * the engine paint the pixels in memory when that library can't be started.
 */
#include "fenx/beauty/makeup.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"

namespace kelo {
namespace {

MakeupParam levelsOf(const KeloFenxMakeup& wishes) {
  // Asking for too much gives the full level, 130 becoming 100, and a negative wish becomes 0.
  // That matters below, where anything but 0 counts as a wish.
  const auto level = [](int32_t value) { return std::clamp<int32_t>(value, 0, 100); };
  return {.iEyebrow = level(wishes.eyeBrow),
          .iEyeline = level(wishes.eyeLine),
          .iEyelash = level(wishes.eyelash),
          .iEyeshadow = level(wishes.eyeshadow),
          .iEyelight = level(wishes.eyelight),
          .iIris = level(wishes.irisSticker),
          .iBlush = level(wishes.blush),
          .iLip = level(wishes.lipBeauty),
          .iFaceshadow = level(wishes.makeupFacialStereo),
          .iReserved = {},
          .iBling = level(wishes.bling),
          .iLightFaceWhole3D = level(wishes.lightFaceWhole3D),
          .iLightLip3D = level(wishes.lightLip3D),
          .iWarp3D = level(wishes.warp3D),
          .iEyelash3D = level(wishes.eyelash3D),
          .iEyeBrighten = level(wishes.eyeBrighten)};
}

// All that is painted on eyes and lids, which glasses may cover. Light on the whole face may lie on the lids.
bool dependsOnGlasses(const MakeupParam& wishes) {
  return wishes.iEyeline || wishes.iEyelash || wishes.iEyeshadow || wishes.iEyelight || wishes.iIris || wishes.iBling ||
         wishes.iLightFaceWhole3D || wishes.iEyelash3D || wishes.iEyeBrighten;
}

}  // namespace

std::unique_ptr<BeautyModule> Makeup::make(void* pool) { return std::make_unique<Makeup>(pool); }

bool Makeup::begin(PortraitFrame& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  // Otherwise faces beyond the given number would keep their wishes from the frame before.
  engine_.wishes = {};
  const int given = std::clamp<int>(wishes.makeupNum, 0, kMadeUpFaces);
  std::transform(wishes.makeup, wishes.makeup + given, engine_.wishes.begin(), levelsOf);
  // Wishes without a face don't count: with three wishes and one face, only the first decides
  // whether there is work.
  const size_t faces = std::min(portrait.faces().size(), engine_.wishes.size());
  const std::span wishedLooks = std::span(engine_.wishes).first(faces);
  // Added to what is there, so that a need for the eyes already noted isn't lost.
  portrait.wantsEyes |= std::ranges::any_of(wishedLooks, dependsOnGlasses);
  return std::ranges::any_of(wishedLooks, asksForMakeup);
}

Status Makeup::measure(PortraitFrame& portrait) {
  KELO_RETURN_IF_ERROR(takeTemplates(portrait));
  VImage image;
  KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
  // Eyes that aren't found don't stop the makeup. Only a lack of memory does.
  if (portrait.wantsEyes && portrait.findEyes() == Cause::kNoMemory) return Cause::kNoMemory;
  engine_.threads = portrait.threads;
  KELO_RETURN_IF_ERROR(
      engine_.prepare(image, portrait.faces(), portrait.vision.mask(kSegSkin), portrait.vision.mask(kSegBody)));
  portrait.makeupLevels = engine_.levels;
  return engine_.handOut(entries_);
}

Status Makeup::takeTemplates(PortraitFrame& portrait) {
  KELO_RETURN_IF_ERROR(portrait.look.read(portrait.settings.makeupTemplate));
  portrait.look.logIdleLevels(portrait.settings);
  if (edition_ == portrait.look.edition()) return {};
  // Stays 0 until all sets are in. If memory runs out halfway, the next frame finds editions that
  // differ and starts over.
  edition_ = 0;
  KELO_RETURN_IF_ERROR(engine_.update({}));
  for (const TemplateSet& set : portrait.look.sets()) {
    if (set.templates().empty()) continue;
    const Status status = engine_.update(set.templates());
    if (status == Cause::kNoMemory) return status;
    // One bad set is logged and left out, and the others still reach the engine.
    if (!status.ok()) FENX_LOG(Error, "KELOFM_UpdateMakeupTemplate ret=%ld", static_cast<long>(resultOf(status)));
  }
  edition_ = portrait.look.edition();
  return {};
}

Status Makeup::paint(PortraitFrame& portrait) {
  if (!engine_.isSeen()) return {};
  std::optional<MakeupRenderer> renderer;
  FrameTexture* frame = nullptr;
  if (const Status status = startRenderer(portrait, renderer, frame); !status.ok()) {
    FENX_LOG(Warning, "makeup is painted without the phone's library, ret=%d", fenxResultOf(status));
    renderer.reset();  // the pixels are read back by OpenGL, which has to be ours again
    VImage image;
    KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
    return engine_.paint(image, image);
  }
  const Status status = renderer->paint(entries_, *frame);
  // The library may have stopped in the middle of its work. The next one still holds the copy made
  // by startRenderer, so the frame goes on without half-painted makeup, and the failure is still
  // returned.
  if (!status.ok()) frame->takeNext();
  return status;
}

Status Makeup::startRenderer(PortraitFrame& portrait, std::optional<MakeupRenderer>& renderer, FrameTexture*& frame) {
  // Loaded at the first need and kept for later frames. While it can't be loaded, each call tries
  // again.
  if (!library_.handle()) library_ = MakeupLibrary("libkelo_makeup.so");
  if (!isComplete(library_)) return Cause::kFailed;
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  KELO_RETURN_IF_ERROR(frame->copyToNext());  // while OpenGL is ours: the library may fail in the middle of painting
  renderer.emplace(library_);
  return renderer->start(portrait.picture.width(), portrait.picture.height());
}

}  // namespace kelo
