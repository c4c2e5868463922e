#include "fenx/base/runtime_library.h"

#include <cstdio>
#include <utility>

#include "fenx/base/log.h"

namespace kelo {

RuntimeLibrary::RuntimeLibrary(const char* path) : SymbolLibrary(path) {
  snprintf(path_.data(), path_.size(), "%s", path);
}

RuntimeLibrary::~RuntimeLibrary() {
  if (handle()) FENX_LOG(Debug, "dlclose(%s)", path_.data());
}

RuntimeLibrary::RuntimeLibrary(RuntimeLibrary&& other) noexcept { *this = std::move(other); }

RuntimeLibrary& RuntimeLibrary::operator=(RuntimeLibrary&& other) noexcept {
  std::swap(path_, other.path_);
  SymbolLibrary::operator=(std::move(other));
  return *this;
}

bool isComplete(const SymbolLibrary& library, const char* path) {
  if (library.complete()) return true;
  if (!library.missing())
    FENX_LOG(Error, "dlopen(%s) failed! dlerror %s", path, library.error());
  else
    FENX_LOG(Error, "dlsym(%s) failed! %s", library.missing(), library.error());
  return false;
}

}  // namespace kelo
