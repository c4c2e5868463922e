/*
 * Paints flat makeup on the texture of one frame through the phone's library. start makes the
 * library's engine, its data engine and the face effect; paint gives the effect the makeup entries
 * and lets it draw with the frame's texture as both source and target; the destructor gives back
 * as much as start got. paint needs a start that succeeded, since both work on the same engine
 * handle.
 */
#include "fenx/beauty/makeup_renderer.h"

#include "fenx/base/log.h"

namespace kelo {
namespace {

constexpr KeloMakeupFormats kTextures = {KELO_MAKEUP_TEXTURES, KELO_MAKEUP_TEXTURES};

}  // namespace

MakeupRenderer::MakeupRenderer(const MakeupLibrary& library) : library_(library) {
  glBindVertexArray(0);  // the only one that takes vertices from plain memory
}

// ours_ is the first member, so it is destroyed last, after the library's calls here.
MakeupRenderer::~MakeupRenderer() {
  if (!engine_) return;
  library_.keloMakeupDataEngineDestory(engine_, &kTextures);
  if (hasEffect_) library_.keloMakeupEffectUninit(engine_, KELO_MAKEUP_FACES_EFFECT);
  library_.keloMakeupEngineDestroy(engine_);
}

Status MakeupRenderer::start(int width, int height) {
  const KeloMakeupEngineParam param = {
      .width = width, .height = height, .logLevel = logLevel(), .usesCallersContext = 1};
  if (const int32_t result = library_.keloMakeupEngineCreate(&engine_, &param)) {
    FENX_LOG(Error, "keloMakeupEngineCreate ret=%d", result);
    // The destructor takes null as nothing to release, whatever the failed call has written here.
    engine_ = nullptr;
    return Status::ofLibrary(result);
  }
  library_.keloMakeupDataEngineCreate(engine_, &kTextures);
  const KeloMakeupEffectParam effect = {};
  if (const int32_t result = library_.keloMakeupEffectInit(engine_, KELO_MAKEUP_FACES_EFFECT, &effect)) {
    FENX_LOG(Error, "keloMakeupEffectInit EFFECT_RAREVUVARO ret=%d", result);
    // engine_ stays set, so the destructor still releases both engines, but no effect.
    return Status::ofLibrary(result);
  }
  hasEffect_ = true;
  return {};
}

Status MakeupRenderer::paint(const MakeupDeformOutput& makeup, const FrameTexture& frame) {
  library_.keloMakeupEffectSetParam(engine_, KELO_MAKEUP_ENTRIES, &makeup, sizeof makeup);
  const KeloMakeupTexture texture = {
      frame.picture().texture().id,
      static_cast<uint32_t>(frame.hasFloats() ? KELO_MAKEUP_HALF_FLOATS : KELO_MAKEUP_BYTES)};
  const KeloMakeupProcessParam param = {.formats = kTextures, .source = &texture, .target = &texture};
  const int32_t result = library_.keloMakeupEffectProcess(engine_, KELO_MAKEUP_FACES_EFFECT, &param);
  if (result == 0) return {};
  FENX_LOG(Error, "keloMakeupEffectProcess EFFECT_RAREVUVARO ret=%d", result);
  return Status::ofLibrary(result);
}

}  // namespace kelo
