#include "fenx/beauty/beauty_algo.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/beauty/skin_tone.h"

namespace kelo {

Status BeautyAlgo::create(const KeloFenxCreateParam* param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BeautyAlgo::create(const KeloFenxCreateParam *)");
  FENX_CHECK_OR_RETURN(mState == kASDestroyed, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  FENX_CHECK_OR_RETURN(param->ability & kKFABeautyMask, Cause::kInvalid);
  for (const BeautyModuleKind& kind : beautyModules()) {
    if (!(param->ability & kind.abilities)) continue;
    if (auto module = kind.make(mAllocator.handle)) {
      mModules.push_back(std::move(module));
      mAbilities |= kind.abilities;
    }
  }
  mState = kASCreated;
  return {};
}

Status BeautyAlgo::init(const KeloFenxProcParam* param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BeautyAlgo::init(const KeloFenxProcParam *)");
  FENX_CHECK_OR_RETURN(mState == kASCreated || mState == kASDeinited, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  mState = kASInited;
  return {};
}

Status BeautyAlgo::process(KeloFenxProcParam* param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BeautyAlgo::process(KeloFenxProcParam *)");
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param && param->beautyParams, Cause::kMissing);
  dumpImageIfEnabled("beauty_src", param->srcImg, mDumpEnable);
  retouch(param->dstImg, *param->beautyParams);
  if (mContext.callback)
    mContext.callback(kFenxEventProcessed, &param->dstImg, sizeof param->dstImg, mContext.userData);
  dumpImageIfEnabled("beauty_dst", param->dstImg, mDumpEnable);
  return {};
}

void BeautyAlgo::retouch(const VImageF& frame, const KeloFenxBeautyParams& params) {
  Picture picture(frame, mContext.imageOperations);
  runModules(picture, params);
  if (params.basicBeautyNum < 1) return;
  if (const Status status = processLUT(picture, params); !status.ok())
    FENX_LOG(Error, "processLUT failed, ret=%d", fenxResultOf(status));
  dumpImageIfEnabled("beauty_lut", picture.asItIs(), mDumpEnable);
}

// A module that fails leaves the frame to the next one.
void BeautyAlgo::runModules(Picture& picture, const KeloFenxBeautyParams& params) {
  Portrait portrait = {picture, *mContext.vision, params, mAbilities};
  for (const auto& module : mModules) {
    if (!module->isWanted(portrait)) continue;
    if (const Status status = module->process(portrait); !status.ok())
      FENX_LOG(Error, "%s process failed, ret=%d", module->name(), fenxResultOf(status));
    dumpImageIfEnabled(module->dumpName(), picture.asItIs(), mDumpEnable);
  }
}

Status BeautyAlgo::processLUT(Picture& picture, const KeloFenxBeautyParams& params) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int BeautyAlgo::processLUT(KeloFenxProcParam *)");
  if (BeautyLUT::isNeutral(params.skinWhiten, params.skinColor)) return {};
  const KeloFenxBufferData tables = mLut.read(params.lut);
  FENX_CHECK_OR_RETURN(tables.data && tables.size > 0, Cause::kInvalid);
  VImage pixels = picture.pixels();
  return BeautyLUT::process(tables, pixels, params.skinWhiten, params.skinColor);
}

Status BeautyAlgo::deinit() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BeautyAlgo::deinit()");
  FENX_CHECK_OR_RETURN(mState == kASInited || mState == kASDeinited, Cause::kWrongState);
  mState = kASDeinited;
  return {};
}

Status BeautyAlgo::destroy() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BeautyAlgo::destroy()");
  if (mState == kASDestroyed) return {};
  FENX_CHECK_OR_RETURN(mState == kASDeinited || mState == kASCreated, Cause::kWrongState);
  mModules.clear();
  mState = kASDestroyed;
  return {};
}

Status BeautyAlgo::abort() {
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  return {};
}

}  // namespace kelo
