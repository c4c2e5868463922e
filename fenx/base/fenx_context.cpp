/*
 * Sets up the state shared by one handle and manages the memory for its faces. Acquiring is
 * idempotent: while `vision` is set, the same object and its contents stay.
 */
#include "fenx/base/fenx_context.h"

#include <memory>
#include <new>
#include <utility>

#include "fenx/base/log.h"

namespace kelo {

FenxContext::FenxContext(void* allocatorHandle) : allocator(allocatorHandle, "fenx", "fenx") {
  ImgOpsCpu_fillTable(operations);
}

Status FenxContext::acquireFaceBuffers() {
  if (vision) return {};
  vision_ = OwnedBuffer<Vision>(allocator.handle, 1, "FenxContext::acquireFaceBuffers");
  if (!vision_) {
    FENX_LOG(Error, "FenxContext::acquireFaceBuffers out of memory");
    return Cause::kNoMemory;
  }
  vision = new (vision_.get()) Vision;
  return {};
}

void FenxContext::releaseFaceBuffers() {
  // The destructor has to run before the next line gives the memory back.
  if (vision) std::destroy_at(std::exchange(vision, nullptr));
  vision_ = {};
}

}  // namespace kelo
