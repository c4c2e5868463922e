#include "fenx/fenx_app.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/exception_guard.h"
#include "phone/oqe.h"

namespace kelo {
namespace {

// Runs an operation of the dispatcher, and logs how long it took or that it failed.
template <class Operation>
int32_t timed(const char* name, Operation operation) {
  const int64_t start = oqe::TimeCounter::getUTime();
  const int32_t result = operation();
  if (result == kFenxOk)
    FENX_LOG(Debug, "%s total timecost %6.3f ms", name, (oqe::TimeCounter::getUTime() - start) / 1000.0);
  else
    FENX_LOG(Error, "mAlgo->%s failed! ret %d", name, result);
  return result;
}

// The record of a stage, when it is one: a caller built against an older header may hand over a shorter record.
template <class Param>
const Param* stageParam(const void* untyped, uint32_t stage) {
  const auto* param = static_cast<const Param*>(untyped);
  FENX_CHECK_OR_RETURN(param, nullptr);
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
  guarded([this]() -> int32_t {
    if (mState == kASInited) deinit();
    return mState == kASDestroyed ? kFenxOk : destroy();
  });
}

int32_t FenxApp::create(const KeloFenxCreateParam& param, const VVersion2& version) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASDestroyed, kFenxWrongState);
  mRecorder.recordParam(param, version);
  auto algo = std::make_unique<FenxAlgo>(param.memAllocator);
  const int32_t result = timed("create", [&] { return algo->create(param); });
  if (result != kFenxOk) return result;
  mAlgo = std::move(algo);
  mState = kASCreated;
  return kFenxOk;
}

int32_t FenxApp::setParam(uint32_t key, const char* value) {
  FENX_CHECK_OR_RETURN(mState == kASCreated || mState == kASInited, kFenxWrongState);
  return mAlgo->setParam(key, value);
}

int32_t FenxApp::init(const KeloFenxInitParam& param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASCreated, kFenxWrongState);
  mRecorder.recordParam(param);
  const int32_t result = timed("init", [&] { return mAlgo->init(param); });
  if (result == kFenxOk) mState = kASInited;
  return result;
}

int32_t FenxApp::runStage(uint32_t stage, const void* param) {
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  if (stage == kFenxStagePreProc) return doPreProcess(param);
  if (stage == kFenxStageSparseDepth) return doSparseDepth(param);
  FENX_LOG(Debug, "unsupport stage: %#x", stage);
  return kFenxUnsupported;
}

int32_t FenxApp::doSparseDepth(const void* param) {
  fenx::ScopeTrace trace;
  const auto* procParam = stageParam<KeloFenxSparseDepthParam>(param, kFenxStageSparseDepth);
  if (!procParam) return kFenxBadArgument;
  FENX_CHECK_OR_RETURN(
      procParam->mainImage.width > 0 && procParam->mainImage.height > 0 && procParam->mainImage.data[0],
      kFenxBadArgument);
  FENX_CHECK_OR_RETURN(procParam->auxImage.width > 0 && procParam->auxImage.height > 0 && procParam->auxImage.data[0],
                       kFenxBadArgument);
  mRecorder.recordParam(*procParam);
  return timed("doSparseDepth", [&] { return mAlgo->doSparseDepth(*procParam); });
}

int32_t FenxApp::doPreProcess(const void* param) {
  fenx::ScopeTrace trace;
  const auto* procParam = stageParam<KeloFenxPreProcParam>(param, kFenxStagePreProc);
  if (!procParam) return kFenxBadArgument;
  mRecorder.recordParam(*procParam);
  return timed("doPreProcess", [&] { return mAlgo->doPreProcess(*procParam); });
}

int32_t FenxApp::process(const KeloFenxProcParam& param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  mRecorder.recordParam(param);
  const int32_t result = timed("process", [&] { return mAlgo->process(param); });
  if (result == kFenxOk) dumpImageIfEnabled("fenx_dstImg", param.dstImg, mRecorder.enabled(), false);
  return result;
}

int32_t FenxApp::abort() {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  return mAlgo->abort();
}

int32_t FenxApp::deinit() {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  const int32_t result = timed("deinit", [&] { return mAlgo->deinit(); });
  mState = kASDeinited;
  return result;
}

int32_t FenxApp::destroy() {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASDeinited || mState == kASCreated, kFenxWrongState);
  timed("destroy", [&] { return mAlgo->destroy(); });
  mAlgo.reset();
  mState = kASDestroyed;
  return kFenxOk;
}

}  // namespace kelo
