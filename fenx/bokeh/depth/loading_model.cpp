/*
 * Moves the load function into a member before the thread starts, since the thread calls it there;
 * wait() collects the handle.
 */
#include "fenx/bokeh/depth/loading_model.h"

#include <utility>

namespace kelo {

void LoadingModel::start(std::function<LibraryHandle()> load) {
  load_ = std::move(load);
  loading_ = Background<LibraryHandle>([this] { return load_(); });
}

void* LoadingModel::wait() {
  if (loading_.valid()) handle_ = loading_.get();
  return handle_;
}

}  // namespace kelo
