/*
 * Logs the unloading of a runtime library and explains why one can't be used.
 */
#include "fenx/base/runtime_library.h"

#include "fenx/base/log.h"

namespace kelo {

RuntimeLibrary::~RuntimeLibrary() {
  if (handle()) FENX_LOG(Debug, "dlclose(%s)", path());
}

bool isComplete(const SymbolLibrary& library) {
  if (library.complete()) return true;
  // No missing symbol means that the library itself didn't load; otherwise it loaded but lacks the
  // named function.
  if (!library.missing())
    FENX_LOG(Error, "dlopen(%s) failed! dlerror %s", library.path(), library.error());
  else
    FENX_LOG(Error, "dlsym(%s) failed! %s", library.missing(), library.error());
  return false;
}

}  // namespace kelo
