#include "fenx/bokeh/depth/loading_model.h"

#include <utility>

#include "fenx/base/log.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {

LoadingModel::~LoadingModel() {
  if (void* handle = wait()) release_(handle);
}

void LoadingModel::start(std::function<void*()> load, std::function<void(void*)> release) {
  release_ = std::move(release);
  // Where no thread can be had, the model loads when somebody waits for it.
  loading_ = std::async([load = std::move(load)] {
    void* handle = nullptr;
    (void)guarded([&] { return handle = load(), Status(); }, logException);
    return handle;
  });
}

void* LoadingModel::wait() {
  if (loading_.valid()) handle_ = loading_.get();
  return handle_;
}

}  // namespace kelo
