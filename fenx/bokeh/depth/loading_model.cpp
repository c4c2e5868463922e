#include "fenx/bokeh/depth/loading_model.h"

#include <utility>

namespace kelo {

void LoadingModel::start(std::function<LibraryHandle()> load) { loading_ = Background(std::move(load)); }

void* LoadingModel::wait() {
  if (loading_.valid()) handle_ = loading_.get();
  return handle_;
}

}  // namespace kelo
