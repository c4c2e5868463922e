// A network of one of the phone's libraries. It loads on a thread of its own, since that takes long.
#pragma once

#include <functional>

#include "fenx/bokeh/depth/library_handle.h"
#include "imagelib/threads/background.h"

namespace kelo {

class LoadingModel {
 public:
  LoadingModel() = default;
  LoadingModel(const LoadingModel&) = delete;  // its thread knows its address
  LoadingModel& operator=(const LoadingModel&) = delete;

  // `load` owns copies of all that it reads. They last as long as the handle: the library may keep their addresses.
  void start(std::function<LibraryHandle()> load);
  // The handle, once it is there; null when there will be none. Throws what `load` has thrown.
  void* wait();

 private:
  std::function<LibraryHandle()> load_;
  Background<LibraryHandle> loading_;
  LibraryHandle handle_;
};

}  // namespace kelo
