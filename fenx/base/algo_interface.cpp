#include "fenx/base/algo_interface.h"

#include "fenx/base/dump_switch.h"

namespace kelo {

AlgoInterface::AlgoInterface(void* allocator, const char* name)
    : mName(name), mAllocator(allocator, name, name), mDumpEnable(dumpsEnabled(name, kDumpSteps)) {}

AlgoInterface::~AlgoInterface() = default;

int32_t AlgoInterface::create(const KeloFenxCreateParam*) { return kFenxFailed; }
int32_t AlgoInterface::setParam(uint32_t, const void*) { return kFenxFailed; }
int32_t AlgoInterface::init(const KeloFenxProcParam*) { return kFenxFailed; }
int32_t AlgoInterface::prepareImage(KeloFenxProcParam*) { return kFenxOk; }
int32_t AlgoInterface::process(KeloFenxProcParam*) { return kFenxFailed; }
int32_t AlgoInterface::restoreImage(KeloFenxProcParam*) { return kFenxOk; }
int32_t AlgoInterface::deinit() { return kFenxFailed; }
int32_t AlgoInterface::doSparseDepth(const KeloFenxSparseDepthParam&) { return kFenxUnsupported; }
int32_t AlgoInterface::doPreProcess(const KeloFenxPreProcParam&) { return kFenxUnsupported; }
int32_t AlgoInterface::destroy() { return kFenxFailed; }

int32_t AlgoInterface::abort() {
  mAbort = true;
  return kFenxOk;
}

}  // namespace kelo
