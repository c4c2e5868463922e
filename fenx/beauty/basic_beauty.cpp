#include "fenx/beauty/basic_beauty.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"

namespace kelo {
namespace {

// The engine's settings are worth a warning: the frame is still processed with the others.
void warnOnFailure(const char* function, int64_t result) {
  if (result != 0) FENX_LOG(Warning, "%s failed, ret=%ld", function, static_cast<long>(result));
}

}  // namespace

std::unique_ptr<BeautyModuleBase> BasicBeauty::make(void* pool) {
  if (const FBVersionInfo* version = OZKFB_GetVersion()) FENX_LOG(Debug, "FB version: %s", version->name);
  FaceBeautyEngine* engine = nullptr;
  const int64_t result = pool ? OZKFB_CreateEngine_EXT(&engine, pool, 0) : OZKFB_CreateEngine(&engine, 0);
  if (result != 0) {
    FENX_LOG(Error, "OZKFB_CreateEngine failed, ret=%ld", static_cast<long>(result));
    return nullptr;
  }
  return std::make_unique<BasicBeauty>(engine);
}

BasicBeauty::~BasicBeauty() { OZKFB_ReleaseEngine(mEngine); }

bool BasicBeauty::isWanted(const KeloFenxBeautyParams& params, int faceNum) const {
  return faceNum > 0 && params.basicBeautyNum > 0;
}

int32_t BasicBeauty::init(const BeautyInitParam& param) {
  fenx::ScopeTrace trace;
  for (int i = 0; i < param.skinColorNum; ++i)
    warnOnFailure("OZKFB_SetColorParam", OZKFB_SetColorParam_EXT(mEngine, &param.skinColor[i], i));
  warnOnFailure("OZKFB_SetSkinConsistencyParam", OZKFB_SetSkinConsistencyParam(mEngine, &param.skinConsistency));

  const bool hasMask = param.bodyMask.data[0] != nullptr;
  // The vision stage's masks are 0 on the person.
  const FBPreProcessOption option = {
      .bUsingSkinSegment = hasMask, .bEnableLRot1 = 1, .bEnableLRot2 = 1, .bInvertSkinSegment = param.visionReady};
  const VImage source = VImageF2VImage(param.source);
  const VImage mask = hasMask ? VImageF2VImage(param.bodyMask) : VImage{};
  // The engine refuses more faces than it knows, so that nobody would be retouched.
  VFACES faces = param.faces;
  VOUTLINES outlines = param.outlinesA.record();
  faces.iFaceNum = std::min<int32_t>(faces.iFaceNum, FB_MAX_FACES);
  outlines.iFacesNum = std::min<int32_t>(outlines.iFacesNum, FB_MAX_FACES);
  warnOnFailure("OZKFB_PreProcess", OZKFB_PreProcess(mEngine, &source, &faces, &outlines, &option, &mask));

  for (int i = 0; i < param.basicNum; ++i)
    warnOnFailure("OZKFB_SetParam_EXT", OZKFB_SetParam_EXT(mEngine, &param.basic[i], i));
  return kFenxOk;
}

int32_t BasicBeauty::process(const BeautyProcParam& param) {
  fenx::ScopeTrace trace;
  const VImage source = VImageF2VImage(param.source);
  VImage destination = VImageF2VImage(param.destination);
  return static_cast<int32_t>(OZKFB_Process(mEngine, &source, &destination));
}

}  // namespace kelo
