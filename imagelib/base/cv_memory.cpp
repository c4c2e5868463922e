#include "imagelib/base/cv_memory.h"

#include "imagelib/base/cv_log.h"
#include "imagelib/base/guarded_memory.h"
#include "imagelib/base/symbol_library.h"

namespace kelo {
namespace {

constexpr char kLibrary[] = "libkelo.mempool.so";

enum Symbol { kAlloc = 3, kFree = 4 };

// Looked for once in the life of the process, so that a block always returns to the allocator that made it.
const SymbolLibrary& memoryManager() {
  static const SymbolLibrary library = [] {
    // Two of them are called; a library without the others is not the one that this code knows.
    SymbolLibrary opened(
        kLibrary, {"ozkLegacyMemMgrCreate", "ozkLegacyMemMgrCreateV1", "ozkLegacyMemMgrCreateV2", "ozkLegacyMemAlloc",
                   "ozkLegacyMemFree", "ozkLegacyMemMgrDestroy", "ozkLegacyGetMaxAllocMemSize",
                   "ozkLegacyMemGetUsedSize", "ozkLegacyMemDumpMemMgrStack"});
    if (!opened.missing().empty())
      cvPrint(kLogDebug, "Failed to load symbol  %s", opened.missing().c_str());
    else if (!opened.loaded())
      cvPrint(kLogDebug, "Failed to dlopen %s", kLibrary);
    return opened;
  }();
  return library;
}

}  // namespace

void* ozkMemAlloc(void* manager, int64_t size, const char* tag, std::source_location at) {
  if (size < 1 || size > INT32_MAX) return nullptr;
  using Alloc = void*(void*, int32_t, int32_t, int32_t, const char*, int32_t);
  const SymbolLibrary& library = memoryManager();
  return library.loaded() ? library.function<Alloc>(kAlloc)(manager, static_cast<int32_t>(size), 0, 0, tag,
                                                            static_cast<int32_t>(at.line()))
                          : ozkGuardedMalloc(size);
}

void ozkMemFree(void* manager, void* block) {
  const SymbolLibrary& library = memoryManager();
  if (library.loaded())
    library.function<void(void*, void*)>(kFree)(manager, block);
  else
    ozkGuardedFree(block);
}

}  // namespace kelo
