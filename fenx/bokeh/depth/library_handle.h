// What one of the phone's libraries has created for us.
#pragma once

#include <cstdint>
#include <memory>

#include "imagelib/base/status.h"

namespace kelo {

struct HandleRelease {
  int32_t (*uninit)(void*) = nullptr;
  int32_t (*destroy)(void*) = nullptr;
  int32_t (*destroyAt)(void**) = nullptr;
  bool isStarted = false;

  void operator()(void* handle) const {
    if (isStarted) uninit(handle);
    destroy ? destroy(handle) : destroyAt(&handle);
  }
};

// Owns a handle. The library outlives it.
class LibraryHandle {
 public:
  LibraryHandle() = default;
  // Null when the library could create none. Some libraries destroy a handle by its address.
  LibraryHandle(void* handle, int32_t (*uninit)(void*), int32_t (*destroy)(void*))
      : handle_(handle, {uninit, destroy}) {}
  LibraryHandle(void* handle, int32_t (*uninit)(void*), int32_t (*destroy)(void**))
      : handle_(handle, {uninit, nullptr, destroy}) {}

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
