/*
 * Guards an algorithm's life cycle: from destroyed through created to inited and deinited, then
 * back to inited for the next frame or on to destroyed. Each operation checks the state before it
 * runs the derived class's hook. Create and init change the state after their hook has succeeded,
 * whereas deinit and destroy change it before theirs.
 */
#include "fenx/base/algo_interface.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"

namespace kelo {

AlgoInterface::AlgoInterface(void* allocator, const char* name, const char* className)
    : name_(name),
      allocator_(allocator, name, name),
      dumpEnable_(dumpsEnabled(name, kDumpSteps)),
      className_(className) {}

AlgoInterface::~AlgoInterface() = default;

// Taking the lock makes a change of state wait for an abort that is still running.
void AlgoInterface::enter(ObjectState state) {
  std::lock_guard guard(abortLock_);
  state_ = state;
}

Status AlgoInterface::create(const KeloFenxCreateParam* param) {
  const fenx::MethodTrace trace("virtual int ", className_, "::create(const KeloFenxCreateParam *)");
  FENX_CHECK_AS("mState == kASDestroyed", state_ == kASDestroyed, Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  KELO_RETURN_IF_ERROR(onCreate(param));
  enter(kASCreated);
  return {};
}

Status AlgoInterface::init(const KeloFenxProcParam* param) {
  const fenx::MethodTrace trace("virtual int ", className_, "::init(const KeloFenxProcParam *)");
  // The object is already inited here, so the state check below would refuse the frame.
  if (awaitsFrame_) return {};
  FENX_CHECK_AS("mState == kASCreated || mState == kASDeinited", state_ == kASCreated || state_ == kASDeinited,
                Cause::kWrongState);
  FENX_CHECK_OR_RETURN(param, Cause::kMissing);
  KELO_RETURN_IF_ERROR(onInit(param));
  enter(kASInited);
  return {};
}

Status AlgoInterface::doSparseDepth(const KeloFenxSparseDepthParam& param) {
  const fenx::MethodTrace trace("int ", className_, "::doSparseDepth(KeloFenxSparseDepthParam *)");
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  // Set before the hook, so the frame counts as begun even if the hook fails, until deinit clears
  // it.
  awaitsFrame_ = true;
  return onSparseDepth(param);
}

Status AlgoInterface::doPreProcess(const KeloFenxPreProcParam& param) {
  const fenx::MethodTrace trace("int ", className_, "::doPreProcess(KeloFenxPreProcParam *)");
  FENX_CHECK_AS("mState != kASDestroyed", state_ != kASDestroyed, Cause::kWrongState);
  return onPreProcess(param);
}

Status AlgoInterface::process(KeloFenxProcParam* param) {
  const fenx::MethodTrace trace("virtual int ", className_, "::process(KeloFenxProcParam *)");
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  return onProcess(param);
}

Status AlgoInterface::deinit() {
  const fenx::MethodTrace trace("virtual int ", className_, "::deinit()");
  if (state_ == kASDeinited) return {};
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  // From here abort is refused, and one under way has finished, so onDeinit can release what
  // onAbort uses.
  enter(kASDeinited);
  awaitsFrame_ = false;
  onDeinit();
  return {};
}

Status AlgoInterface::destroy() {
  const fenx::MethodTrace trace("virtual int ", className_, "::destroy()");
  if (state_ == kASDestroyed) return {};
  FENX_CHECK_AS("mState == kASDeinited || mState == kASCreated", state_ == kASDeinited || state_ == kASCreated,
                Cause::kWrongState);
  enter(kASDestroyed);
  onDestroy();
  return {};
}

Status AlgoInterface::abort() {
  // Held through onAbort, so the state can't change between check and hook. The mutex isn't
  // recursive: an onAbort that called deinit or destroy would lock it twice.
  std::lock_guard guard(abortLock_);
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  onAbort();
  return {};
}

// Has to be called in the derived class's own destructor, since in the base's the overridden hooks
// are no longer reached. Destroy refuses an inited object, hence deinit first.
void AlgoInterface::shutDown() {
  if (state_ == kASInited) (void)deinit();
  (void)destroy();
}

Status AlgoInterface::onSparseDepth(const KeloFenxSparseDepthParam&) { return Cause::kUnsupported; }
Status AlgoInterface::onPreProcess(const KeloFenxPreProcParam&) { return Cause::kUnsupported; }

}  // namespace kelo
