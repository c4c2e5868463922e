// What one of the phone's libraries has created for us.
#pragma once

#include <cstdint>
#include <memory>

#include "fenx/base/scope_trace.h"
#include "imagelib/base/status.h"

namespace kelo {

struct HandleRelease {
  int32_t (*uninit)(void*) = nullptr;
  int32_t (*destroy)(void*) = nullptr;
  int32_t (*destroyAt)(void**) = nullptr;
  const char* traceName = "";
  bool isStarted = false;

  void operator()(void* handle) const {
    const fenx::ScopeTrace trace(isStarted && *traceName ? fenx::kTraceKey : "", traceName);
    if (isStarted) uninit(handle);
    destroy ? destroy(handle) : destroyAt(&handle);
  }
};

// Owns a handle. The library outlives it.
class LibraryHandle {
 public:
  LibraryHandle() = default;
  // Null when the library could create none. Some libraries destroy a handle by its address. Its end is traced under
  // the name, if it has one.
  LibraryHandle(void* handle, int32_t (*uninit)(void*), int32_t (*destroy)(void*), const char* traceName = "")
      : handle_(handle, {uninit, destroy, nullptr, traceName}) {}
  LibraryHandle(void* handle, int32_t (*uninit)(void*), int32_t (*destroy)(void**), const char* traceName = "")
      : handle_(handle, {uninit, nullptr, destroy, traceName}) {}

  // Takes the outcome of the library's init and gives it back. Without success there is no handle any more.
  Status started(const Status& outcome) {
    handle_.get_deleter().isStarted = outcome.ok();
    if (!outcome.ok()) handle_.reset();
    return outcome;
  }
  operator void*() const { return handle_.get(); }

 private:
  std::unique_ptr<void, HandleRelease> handle_;
};

}  // namespace kelo
