#include "fenx/base/runtime_library.h"

#include "fenx/base/log.h"

namespace kelo {

SymbolLibrary openLibrary(const char* path, std::initializer_list<const char*> names) {
  SymbolLibrary library(path, names);
  if (!library.loaded()) {
    if (library.missing().empty())
      FENX_LOG(Error, "dlopen(%s) failed! dlerror %s", path, library.error().c_str());
    else
      FENX_LOG(Error, "dlsym(%s) failed! %s", library.missing().c_str(), library.error().c_str());
  }
  return library;
}

}  // namespace kelo
