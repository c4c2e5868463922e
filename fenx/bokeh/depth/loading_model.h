// A network of one of the phone's libraries. It loads on a thread of its own, since that takes long.
#pragma once

#include <functional>
#include <future>

namespace kelo {

class LoadingModel {
 public:
  LoadingModel() = default;
  ~LoadingModel();
  LoadingModel(const LoadingModel&) = delete;
  LoadingModel& operator=(const LoadingModel&) = delete;

  // `load` gives the library's handle, or null; it owns copies of all that it reads. `release` gets the handle back.
  void start(std::function<void*()> load, std::function<void(void*)> release);
  // The handle, once it is there; null when there will be none.
  void* wait();

 private:
  std::future<void*> loading_;
  void* handle_ = nullptr;
  std::function<void(void*)> release_;
};

}  // namespace kelo
