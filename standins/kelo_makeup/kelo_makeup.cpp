/*
 * Paints makeup into an OpenGL texture through a C interface. keloMakeupEffectSetParam stores the
 * entries in the engine, and keloMakeupEffectProcess draws those stored last, at the size given
 * when the engine was created. Calls are noted through noteCall, and where it returns false they
 * report a forced failure.
 */
#include "phone/kelo_makeup.h"

#include "imagelib/base/exception_guard.h"
#include "standins/calls/calls.h"
#include "standins/kelo_makeup/renderer.h"

using namespace kelo;
using standins::kForcedFailure;
using standins::noteCall;
using standins::resultOf;

namespace {

constexpr int32_t kFailed = 1, kBadArgument = 2;

struct Engine : standins::Living {
  explicit Engine(const KeloMakeupEngineParam& param) : width(param.width), height(param.height) {}

  const int width, height;
  // Empty until the entries are set, so that processing before then paints nothing.
  MakeupDeformOutput makeup = {};
  standins::Renderer renderer;
};

// Painting happens in place: source and target have to name the same texture, with the same type,
// in bytes or half floats.
bool isServed(const KeloMakeupProcessParam& param) {
  if (param.formats.source != KELO_MAKEUP_TEXTURES || param.formats.target != KELO_MAKEUP_TEXTURES) return false;
  const KeloMakeupTexture *source = param.source, *target = param.target;
  return source && target && source->id == target->id && source->type == target->type &&
         (source->type == KELO_MAKEUP_BYTES || source->type == KELO_MAKEUP_HALF_FLOATS);
}

// Whoever draws next has to set OpenGL up anew.
void leaveTraces() { glEnable(GL_SCISSOR_TEST); }

}  // namespace

int32_t keloMakeupEngineCreate(void** engine, const KeloMakeupEngineParam* param) {
  if (!noteCall("keloMakeupEngineCreate %dx%d log %d", param->width, param->height, param->logLevel))
    return kForcedFailure;
  // Checked before the engine is made; on failure the caller's pointer stays as it was.
  if (param->width < 1 || param->height < 1) return kBadArgument;
  *engine = new Engine(*param);
  return 0;
}

int32_t keloMakeupEngineDestroy(void* engine) {
  (void)noteCall("keloMakeupEngineDestroy");
  delete static_cast<Engine*>(engine);
  leaveTraces();
  return 0;
}

int32_t keloMakeupDataEngineCreate(void*, const KeloMakeupFormats*) {
  return resultOf(noteCall("keloMakeupDataEngineCreate"));
}

int32_t keloMakeupDataEngineDestory(void*, const KeloMakeupFormats*) {
  return resultOf(noteCall("keloMakeupDataEngineDestory"));
}

int32_t keloMakeupEffectInit(void*, int32_t effect, const KeloMakeupEffectParam*) {
  if (!noteCall("keloMakeupEffectInit %d", effect)) return kForcedFailure;
  return effect == KELO_MAKEUP_FACES_EFFECT ? 0 : kBadArgument;
}

int32_t keloMakeupEffectUninit(void*, int32_t effect) {
  return resultOf(noteCall("keloMakeupEffectUninit %d", effect));
}

int32_t keloMakeupEffectSetParam(void* engine, int32_t key, const void* value, uint32_t size) {
  // The size is compared before value is read, as the copy below takes a whole MakeupDeformOutput
  // from it.
  if (key != KELO_MAKEUP_ENTRIES || size != sizeof(MakeupDeformOutput)) return kBadArgument;
  MakeupDeformOutput& makeup = static_cast<Engine*>(engine)->makeup;
  // Copies the record alone. What its pointers lead to stays with the caller and has to last as
  // long as it is processed. The record is stored even when the call then reports a forced
  // failure.
  makeup = *static_cast<const MakeupDeformOutput*>(value);
  return resultOf(noteCall("keloMakeupEffectSetParam %d: %d entries", key, makeup.iEntryNum));
}

int32_t keloMakeupEffectProcess(void* handle, int32_t effect, const KeloMakeupProcessParam* param) {
  const bool fails = !noteCall("keloMakeupEffectProcess %d", effect);
  // A texture that isn't served is a bad argument even where a failure is forced.
  if (!isServed(*param)) return kBadArgument;
  Engine& engine = *static_cast<Engine*>(handle);
  const TextureView picture = {param->target->id, engine.width, engine.height};
  std::span entries(engine.makeup.pEntries, static_cast<size_t>(engine.makeup.iEntryNum));
  // Of five entries the first two are still painted, so the caller meets a picture that is partly
  // changed.
  if (fails) entries = entries.first(entries.size() / 2);  // in the middle of its work
  const Status status = guarded([&] {
    return engine.renderer.paint(entries, picture,
                                 param->target->type == KELO_MAKEUP_HALF_FLOATS ? GL_RGBA16F : GL_RGBA8);
  });
  leaveTraces();
  // A forced failure outranks whatever the painting itself returned.
  return fails ? kForcedFailure : status.ok() ? 0 : kFailed;
}
