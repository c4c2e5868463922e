#include "engines/face_beauty/engine.h"

#include <memory>

#include "engines/face_beauty/feature.h"
#include "imagelib/base/memory_pool.h"
#include "imagelib/base/result.h"
#include "imagelib/threads/probe_section.h"

using namespace kelo;

namespace {

constexpr FBVersionInfo kVersion = {3, 2, 81, 0, "OZK_FaceBeauty3.2.81", "Aug 16 2024"};

}  // namespace

const FBVersionInfo* OZKFB_GetVersion() { return &kVersion; }

int64_t OZKFB_CreateEngine(FaceBeautyEngine** engine, int64_t mode) {
  const ProbeSection section("OZKFB_CreateEngine");
  return OZKFB_CreateEngine_EXT(engine, nullptr, mode);
}

int64_t OZKFB_CreateEngine_EXT(FaceBeautyEngine** engine, void* pool, int64_t /*mode*/) {
  beautyLog.progress("%s %s\n", __func__, kVersion.name);
  if (!engine) return kNullArgument;
  *engine = nullptr;
  void* memory = poolAlloc(pool, sizeof(FaceBeautyEngine), __func__);
  if (!memory) return beautyLog.allocationFailure(1);
  *engine = new (memory) FaceBeautyEngine{pool};
  return kOk;
}

int64_t OZKFB_ReleaseEngine(FaceBeautyEngine* engine) {
  beautyLog.progress("%s\n", __func__);
  if (!engine) return kOk;
  void* pool = engine->pool;
  std::destroy_at(engine);
  poolFree(pool, engine);
  return kOk;
}

void OZKFB_SetDebugLevel(int32_t level) { g_RI30_debug_level = level; }
