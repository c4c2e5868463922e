#include "fenx/base/algo_interface.h"

#include "fenx/base/debug_dumps.h"

namespace kelo {

AlgoInterface::AlgoInterface(void* allocator, const char* name)
    : mName(name), mAllocator(allocator, name, name), mDumpEnable(dumpsEnabled(name, kDumpSteps)) {}

AlgoInterface::~AlgoInterface() = default;

Status AlgoInterface::doSparseDepth(const KeloFenxSparseDepthParam&) { return Cause::kUnsupported; }
Status AlgoInterface::doPreProcess(const KeloFenxPreProcParam&) { return Cause::kUnsupported; }

}  // namespace kelo
