#include "fenx/base/algo_interface.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"

namespace kelo {

AlgoInterface::AlgoInterface(void* allocator, const char* name, const char* className)
    : mName(name),
      mAllocator(allocator, name, name),
      mDumpEnable(dumpsEnabled(name, kDumpSteps)),
      mClassName(className) {}

AlgoInterface::~AlgoInterface() = default;

void AlgoInterface::enter(ObjectState state) {
  std::lock_guard guard(mAbortLock);
  mState = state;
}

Status AlgoInterface::create(const KeloFenxCreateParam* param) {
  const fenx::MethodTrace trace("virtual int ", mClassName, "::create(const KeloFenxCreateParam *)");
  FENX_CHECK_OR_RETURN(mState == kASDestroyed, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  KELO_RETURN_IF_ERROR(onCreate(param));
  enter(kASCreated);
  return {};
}

Status AlgoInterface::init(const KeloFenxProcParam* param) {
  const fenx::MethodTrace trace("virtual int ", mClassName, "::init(const KeloFenxProcParam *)");
  if (mAwaitsFrame) return {};
  FENX_CHECK_OR_RETURN(mState == kASCreated || mState == kASDeinited, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  KELO_RETURN_IF_ERROR(onInit(param));
  enter(kASInited);
  return {};
}

Status AlgoInterface::doSparseDepth(const KeloFenxSparseDepthParam& param) {
  const fenx::MethodTrace trace("int ", mClassName, "::doSparseDepth(KeloFenxSparseDepthParam *)");
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  mAwaitsFrame = true;
  return onSparseDepth(param);
}

Status AlgoInterface::doPreProcess(const KeloFenxPreProcParam& param) {
  const fenx::MethodTrace trace("int ", mClassName, "::doPreProcess(KeloFenxPreProcParam *)");
  FENX_CHECK_OR_RETURN(mState != kASDestroyed, Cause::kWrongState);
  return onPreProcess(param);
}

Status AlgoInterface::process(KeloFenxProcParam* param) {
  const fenx::MethodTrace trace("virtual int ", mClassName, "::process(KeloFenxProcParam *)");
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  return onProcess(param);
}

Status AlgoInterface::deinit() {
  const fenx::MethodTrace trace("virtual int ", mClassName, "::deinit()");
  if (mState == kASDeinited) return {};
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  enter(kASDeinited);
  mAwaitsFrame = false;
  onDeinit();
  return {};
}

Status AlgoInterface::destroy() {
  const fenx::MethodTrace trace("virtual int ", mClassName, "::destroy()");
  if (mState == kASDestroyed) return {};
  FENX_CHECK_OR_RETURN(mState == kASDeinited || mState == kASCreated, Cause::kWrongState);
  enter(kASDestroyed);
  onDestroy();
  return {};
}

Status AlgoInterface::abort() {
  std::lock_guard guard(mAbortLock);
  FENX_CHECK_OR_RETURN(mState == kASInited, Cause::kWrongState);
  onAbort();
  return {};
}

void AlgoInterface::shutDown() {
  if (mState == kASInited) (void)deinit();
  (void)destroy();
}

Status AlgoInterface::onSparseDepth(const KeloFenxSparseDepthParam&) { return Cause::kUnsupported; }
Status AlgoInterface::onPreProcess(const KeloFenxPreProcParam&) { return Cause::kUnsupported; }

}  // namespace kelo
