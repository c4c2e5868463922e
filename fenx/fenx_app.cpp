/*
 * Guards a FenxAlgo with a state: create(), init(), deinit() and destroy() lead from kASDestroyed
 * through kASCreated, kASInited and kASDeinited back to the start, while frames, stages and
 * abort() are for kASInited alone. An operation checks the state before it does any work. Records
 * of parameters go to recorder_ before the dispatcher is called, so those of failing calls are
 * noted too.
 */
#include "fenx/fenx_app.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "imagelib/base/exception_guard.h"
#include "phone/oqe.h"

namespace kelo {
namespace {

// Runs an operation of the dispatcher, and logs how long it took or that it failed.
template <class Operation>
Status timed(const char* name, Operation operation) {
  // The difference is divided by 1000.0 for milliseconds: 1500 is logged as 1.500. An exception
  // passes through without a line from here.
  const int64_t start = oqe::TimeCounter::getUTime();
  const Status status = operation();
  if (status.ok())
    FENX_LOG(Debug, "%s total timecost %6.3f ms", name, (oqe::TimeCounter::getUTime() - start) / 1000.0);
  else
    FENX_LOG(Error, "mAlgo->%s failed! ret %d", name, fenxResultOf(status));
  return status;
}

// The record of a stage, when it is one: a caller built against an older header may hand over a shorter record.
template <class Param>
const Param* stageParam(const void* untyped, uint32_t stage) {
  const auto* param = static_cast<const Param*>(untyped);
  FENX_CHECK_OR_RETURN(param, nullptr);
  // Comes before the look at the stage, since a record that is too short may end before that
  // field. A longer one is accepted.
  if (param->size < sizeof(Param)) {
    FENX_LOG(Error, "param size mismatch, expect >= %zu, got %u", sizeof(Param), param->size);
    return nullptr;
  }
  if (param->stage != stage) {
    FENX_LOG(Error, "stage error, expect stage: %#x, param->stage: %#x", stage, param->stage);
    return nullptr;
  }
  return param;
}

}  // namespace

FenxApp::~FenxApp() {
  // deinit() leads to kASDeinited even when it reports a failure, so destroy() is allowed after
  // it. If it throws, destroy() is skipped here, and the destructor of algo_ still destroys the
  // objects.
  const auto tearDown = [this]() -> Status {
    if (state_ == kASInited) (void)deinit();
    return state_ == kASDestroyed ? Status() : destroy();
  };
  (void)guarded(tearDown, logException);
}

Status FenxApp::create(const KeloFenxCreateParam& param, const VVersion2& version) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::create(const KeloFenxCreateParam &, VVersion2 &)");
  FENX_CHECK_AS("mState == kASDestroyed", state_ == kASDestroyed, Cause::kWrongState);
  recorder_.recordParam(param, version);
  // Stays local until its create has worked, so a failure leaves algo_ and the state as they were,
  // and create() can be called again.
  auto algo = std::make_unique<FenxAlgo>(param.memAllocator);
  const Status status = timed("create", [&] { return algo->create(param); });
  KELO_RETURN_IF_ERROR(status);
  algo_ = std::move(algo);
  state_ = kASCreated;
  return {};
}

Status FenxApp::setParam(uint32_t key, const char* value) {
  FENX_CHECK_AS("mState == kASCreated || mState == kASInited", state_ == kASCreated || state_ == kASInited,
                Cause::kWrongState);
  return algo_->setParam(key, value);
}

Status FenxApp::init(const KeloFenxInitParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::init(const KeloFenxInitParam &)");
  FENX_CHECK_AS("mState == kASCreated", state_ == kASCreated, Cause::kWrongState);
  recorder_.recordParam(param);
  // The caller's param is only recorded. After a failure the state stays kASCreated, from which
  // init() can be tried again or destroy() called.
  const Status status = timed("init", [&] { return algo_->init(); });
  if (status.ok()) state_ = kASInited;
  return status;
}

Status FenxApp::runStage(uint32_t stage, const void* param) {
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  // The stage picks the type of the record, and stageParam then compares it with the number in the
  // record itself.
  if (stage == kFenxStagePreProc) return doPreProcess(param);
  if (stage == kFenxStageSparseDepth) return doSparseDepth(param);
  FENX_LOG(Debug, "unsupport stage: %#x", stage);
  return Cause::kUnsupported;
}

Status FenxApp::doSparseDepth(const void* param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::doSparseDepth(void *)");
  const auto* procParam = stageParam<KeloFenxSparseDepthParam>(param, kFenxStageSparseDepth);
  if (!procParam) return Cause::kInvalid;
  FENX_CHECK_OR_RETURN(
      procParam->mainImage.width > 0 && procParam->mainImage.height > 0 && procParam->mainImage.data[0],
      Cause::kInvalid);
  FENX_CHECK_OR_RETURN(procParam->auxImage.width > 0 && procParam->auxImage.height > 0 && procParam->auxImage.data[0],
                       Cause::kInvalid);
  recorder_.recordParam(*procParam);
  return timed("doSparseDepth", [&] { return algo_->doSparseDepth(*procParam); });
}

Status FenxApp::doPreProcess(const void* param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::doPreProcess(void *)");
  const auto* procParam = stageParam<KeloFenxPreProcParam>(param, kFenxStagePreProc);
  if (!procParam) return Cause::kInvalid;
  recorder_.recordParam(*procParam);
  return timed("doPreProcess", [&] { return algo_->doPreProcess(*procParam); });
}

Status FenxApp::process(const KeloFenxProcParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::process(const KeloFenxProcParam &)");
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  recorder_.recordParam(param);
  const Status status = timed("process", [&] { return algo_->process(param); });
  // An algorithm object that fails doesn't fail the frame, so such a picture is dumped as well.
  if (status.ok()) dumpImageIfEnabled("fenx_dstImg", param.dstImg, recorder_.enabled(), false);
  return status;
}

Status FenxApp::abort() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::abort()");
  // The state is atomic because this may come from another thread while process() runs.
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  return algo_->abort();
}

Status FenxApp::deinit() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::deinit()");
  FENX_CHECK_AS("mState == kASInited", state_ == kASInited, Cause::kWrongState);
  const Status status = timed("deinit", [&] { return algo_->deinit(); });
  // Set whatever the status, or a failed deinit would block destroy(). There is no way from here
  // straight to init(): destroy() and create() come first.
  state_ = kASDeinited;
  return status;
}

Status FenxApp::destroy() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxApp::destroy()");
  FENX_CHECK_AS("mState == kASDeinited || mState == kASCreated", state_ == kASDeinited || state_ == kASCreated,
                Cause::kWrongState);
  (void)timed("destroy", [&] { return algo_->destroy(); });
  // A failed destroy is only logged. The dispatcher goes away all the same, and create() is
  // allowed again.
  algo_.reset();
  state_ = kASDestroyed;
  return {};
}

}  // namespace kelo
