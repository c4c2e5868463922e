// The exported functions. Behind a handle stands a FenxApp, which allows each call in its state and records it. Its
// FenxAlgo finds the faces of a frame and runs the algorithm objects (algo_table.cpp), which change the pixels.
#include "kelo/fenx.h"

#include <memory>
#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/fenx_app.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/threads/affinity.h"
#include "imagelib/threads/process_pool.h"
#include "phone/oqe.h"

namespace {

using namespace kelo;

// keloFenxGetVersion hands out the address of this record, so it has to live as long as the
// process. The numbers and the name state the same version and change together.
constexpr VVersion2 kVersion = {{1, 0, 0, 9}, "libkelo_fenx V1.0.0.9", "Compiled on " __DATE__ " at " __TIME__};
constexpr uint32_t kProcessThreads = 2;
constexpr uint32_t kVIFormatP010 = kPixelP010;  // the name that its check is logged under

// A handle is the pointer that keloFenxCreate released. The cast checks nothing, so null has to be
// refused before this is called.
FenxApp& appOf(void* handle) { return *static_cast<FenxApp*>(handle); }

// Runs an operation behind a handle.
template <class Operation>
int32_t run(Operation operation) {
  // An exception is logged and turned into a Status, so that none leaves through the exported
  // function; fenxResultOf then maps returned and thrown failures alike to a result code.
  return fenxResultOf(guarded(operation, logException));
}

// Logging, dumps, the worker pool and the thread's CPUs belong to the process: each new handle sets them for all.
void setUpProcess(const KeloFenxCreateParam& param) {
  const int32_t logLevel = setLogLevel(param.logLevel);
  FENX_LOG(Info, "debugger %p logLevel %d version %s %s", oqe::Default::getDebugger(), logLevel, kVersion.name,
           kVersion.build);

  oqe::DebuggerEx* dumps = oqe::DefaultEx::getDebugger();
  // Without a path the dumps stay as an earlier handle left them.
  if (param.dumpPath) {
    dumps->setDumpEnable(kDumpKey);
    dumps->setDumpPath(kDumpKey, param.dumpPath);
    dumps->setDumpFilePrefix(kDumpKey, ("fenx_" + oqe::TimeStamp::getTimestamp()).c_str());
    FENX_LOG(Info, "debugger %p dumpEnable %d dumpPath %s", dumps, dumps->getDumpLevel(kDumpKey), param.dumpPath);
  }
  // Comes after the prefix made from the time, which it replaces, and also counts without a dump
  // path.
  if (param.dumpPrefix) dumps->setDumpFilePrefix(kDumpKey, param.dumpPrefix);

  KeloThreadPool::instance().recreate(kProcessThreads);
  if (param.cpuMask) setThreadAffinity(param.cpuMask, kCpuMaskLength);
}

}  // namespace

// The unique_ptr lies outside the lambda and owns the app until the end: it is deleted if create
// throws or reports a failure, and released to the caller only on success. What setUpProcess
// changed stays changed after a failure too.
void* keloFenxCreate(const KeloFenxCreateParam* param) {
  FENX_CHECK_OR_RETURN(param != nullptr, nullptr);
  std::unique_ptr<FenxApp> app;
  const auto create = [&] {
    setUpProcess(*param);
    app = std::make_unique<FenxApp>();
    return app->create(*param, kVersion);
  };
  return guarded(create, logException).ok() ? app.release() : nullptr;
}

// The ignored key and the dump prefix are dealt with here and don't reach the FenxApp, so no state
// of it can refuse them.
int32_t keloFenxSetParam(void* handle, uint32_t key, const char* value) {
  FENX_CHECK_OR_RETURN(handle && value, kFenxBadArgument);
  return run([&]() -> Status {
    if (key == kFenxKeyIgnored) return {};
    if (key != kFenxKeyDumpPrefix) return appOf(handle).setParam(key, value);
    oqe::DefaultEx::getDebugger()->setDumpFilePrefix(kDumpKey, value);
    return {};
  });
}

int32_t keloFenxGetParam(void* handle, uint32_t, void* value) {
  FENX_CHECK_OR_RETURN(handle && value, kFenxBadArgument);
  return kFenxOk;
}

int32_t keloFenxInit(void* handle, const KeloFenxInitParam* param) {
  FENX_CHECK_OR_RETURN(handle != nullptr && param != nullptr, kFenxBadArgument);
  return run([&] { return appOf(handle).init(*param); });
}

int32_t keloFenxRunStage(void* handle, uint32_t stage, const void* param) {
  FENX_CHECK_OR_RETURN(handle != nullptr && param != nullptr, kFenxBadArgument);
  return run([&] { return appOf(handle).runStage(stage, param); });
}

// These checks come before run, so the FenxApp doesn't hear of a frame that they refuse. They look
// at the first plane alone: a missing chroma plane or a stride that is too short passes here and
// is refused further in.
int32_t keloFenxProcess(void* handle, const KeloFenxProcParam* param) {
  FENX_CHECK_OR_RETURN(handle != nullptr && param != nullptr, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->srcImg.format == param->dstImg.format, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->srcImg.width > 0 && param->srcImg.height > 0 && param->srcImg.data[0], kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->dstImg.width > 0 && param->dstImg.height > 0 && param->dstImg.data[0], kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->srcImg.width == param->dstImg.width && param->srcImg.height == param->dstImg.height,
                       kFenxBadArgument);
  // An HDR frame has to be P010 and to bring an SDR companion with pixels; companionOut isn't
  // looked at here.
  if (param->srcImg.colorSpace == kFenxColorSpaceHDR) {
    FENX_CHECK_OR_RETURN(param->srcImg.format == kVIFormatP010, kFenxBadArgument);
    FENX_CHECK_OR_RETURN(param->companionType == kFenxCompanionSDR, kFenxBadArgument);
    FENX_CHECK_OR_RETURN(param->companionIn.width > 0 && param->companionIn.height > 0 && param->companionIn.data[0],
                         kFenxBadArgument);
  }
  return run([&] { return appOf(handle).process(*param); });
}

// Can be called while another thread is in keloFenxProcess with the same handle.
int32_t keloFenxAbort(void* handle) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxBadArgument);
  return run([&] { return appOf(handle).abort(); });
}

int32_t keloFenxUninit(void* handle) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxBadArgument);
  return run([&] { return appOf(handle).deinit(); });
}

// Needs no keloFenxUninit first, as deleting the FenxApp tears down what is left. This doesn't go
// through run: an exception that left the destructor would end the process, so the teardown has to
// keep its own inside.
int32_t keloFenxDestroy(void* handle) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxBadArgument);
  delete &appOf(handle);
  return kFenxOk;
}

int32_t keloFenxGetLastError(void* handle) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxOk);
  return kFenxOk;
}

const VVersion2* keloFenxGetVersion(void) { return &kVersion; }
