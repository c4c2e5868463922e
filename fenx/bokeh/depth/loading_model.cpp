#include "fenx/bokeh/depth/loading_model.h"

#include <utility>

#include "fenx/base/log.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {

void LoadingModel::start(std::function<LibraryHandle()> load) {
  loading_ = Background<LibraryHandle>([load = std::move(load)] {
    LibraryHandle handle;
    (void)guarded([&] { return handle = load(), Status(); }, logException);
    return handle;
  });
}

void* LoadingModel::wait() {
  if (loading_.valid()) handle_ = loading_.get();
  return handle_;
}

}  // namespace kelo
