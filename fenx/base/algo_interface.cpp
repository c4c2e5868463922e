#include "fenx/base/algo_interface.h"

#include "fenx/base/dump_switch.h"

namespace kelo {

AlgoInterface::AlgoInterface(void* allocator, const char* name)
    : mName(name), mAllocator(allocator, name, name), mDumpEnable(dumpsEnabled(name, kDumpSteps)) {}

AlgoInterface::~AlgoInterface() = default;

Status AlgoInterface::create(const KeloFenxCreateParam*) { return Cause::kFailed; }
Status AlgoInterface::setParam(uint32_t, const void*) { return Cause::kFailed; }
Status AlgoInterface::init(const KeloFenxProcParam*) { return Cause::kFailed; }
Status AlgoInterface::process(KeloFenxProcParam*) { return Cause::kFailed; }
Status AlgoInterface::deinit() { return Cause::kFailed; }
Status AlgoInterface::doSparseDepth(const KeloFenxSparseDepthParam&) { return Cause::kUnsupported; }
Status AlgoInterface::doPreProcess(const KeloFenxPreProcParam&) { return Cause::kUnsupported; }
Status AlgoInterface::destroy() { return Cause::kFailed; }

Status AlgoInterface::abort() {
  mAbort = true;
  return {};
}

}  // namespace kelo
