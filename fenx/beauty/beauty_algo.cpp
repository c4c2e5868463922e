#include "fenx/beauty/beauty_algo.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/beauty/skin_tone.h"
#include "fenx/beauty/working_frame.h"

namespace kelo {
namespace {

constexpr int32_t kEngineLogLevel = 4;  // all lines; the log itself chooses

}  // namespace

int32_t BeautyAlgo::create(const KeloFenxCreateParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASDestroyed, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->ability & kKFABeautyMask, kFenxBadArgument);
  OZKFB_SetDebugLevel(kEngineLogLevel);
  for (const BeautyModuleKind& kind : beautyModules()) {
    if (!(param->ability & kind.abilities)) continue;
    if (auto module = kind.make(mAllocator.handle)) mModules.push_back(std::move(module));
  }
  if (mModules.empty()) return kFenxFailed;
  mInitParam = std::make_unique<BeautyInitParam>();
  mState = kASCreated;
  return kFenxOk;
}

int32_t BeautyAlgo::init(const KeloFenxProcParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASCreated || mState == kASDeinited, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param, kFenxBadArgument);
  const char* lut = param->beautyParams ? param->beautyParams->lut : nullptr;
  if (!lut) {
    mLut.reset();
  } else if (!mLut || mLutPath != lut) {
    mLutPath = lut;
    mLut = std::make_unique<oqe::FileReader>(lut);
  }
  mState = kASInited;
  return kFenxOk;
}

int32_t BeautyAlgo::process(KeloFenxProcParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param && param->beautyParams, kFenxBadArgument);
  dumpImageIfEnabled("beauty_src", param->srcImg, mDumpEnable);
  {
    const WorkingFrame frame(param->dstImg, mContext.imageOperations);
    runModules(*frame, *param->beautyParams);
    if (param->beautyParams->basicBeautyNum > 0) {
      const int32_t result = processLUT(*frame, *param->beautyParams);
      if (result != kFenxOk) FENX_LOG(Error, "processLUT failed, ret=%d", result);
    }
  }
  if (mContext.callback)
    mContext.callback(kFenxEventProcessed, &param->dstImg, sizeof param->dstImg, mContext.userData);
  dumpImageIfEnabled("beauty_dst", param->dstImg, mDumpEnable);
  return kFenxOk;
}

// A module that fails leaves the frame to the next one.
void BeautyAlgo::runModules(const VImageF& frame, const KeloFenxBeautyParams& params) {
  bool filled = false;
  for (const auto& module : mModules) {
    if (!module->isWanted(params, mContext.selected.faceNum)) continue;
    if (!std::exchange(filled, true)) mInitParam->fill(frame, mContext, params);
    int32_t result = module->init(*mInitParam);
    if (result == kFenxOk) result = module->process({frame, frame});
    if (result != kFenxOk) FENX_LOG(Error, "%s process failed, ret=%d", module->name(), result);
    dumpImageIfEnabled(std::string("beauty_") + module->name(), frame, mDumpEnable);
  }
}

int32_t BeautyAlgo::processLUT(const VImageF& frame, const KeloFenxBeautyParams& params) {
  fenx::ScopeTrace trace;
  if (BeautyLUT::isNeutral(params.skinWhiten, params.skinColor)) return kFenxOk;
  FENX_CHECK_OR_RETURN(mLut && mLut->getData(), kFenxBadArgument);
  return BeautyLUT::process({mLut->getData(), static_cast<int32_t>(mLut->getSize())}, frame, frame, params.skinWhiten,
                            params.skinColor);
}

int32_t BeautyAlgo::deinit() {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited || mState == kASDeinited, kFenxWrongState);
  mState = kASDeinited;
  return kFenxOk;
}

int32_t BeautyAlgo::destroy() {
  fenx::ScopeTrace trace;
  if (mState == kASDestroyed) return kFenxOk;
  FENX_CHECK_OR_RETURN(mState == kASDeinited || mState == kASCreated, kFenxWrongState);
  mModules.clear();
  mLut.reset();
  mState = kASDestroyed;
  return kFenxOk;
}

}  // namespace kelo
