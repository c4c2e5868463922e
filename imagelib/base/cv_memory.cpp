#include "imagelib/base/cv_memory.h"

#include "imagelib/base/cv_log.h"
#include "imagelib/base/guarded_memory.h"
#include "imagelib/base/symbol_library.h"
#include "phone/mempool.h"

namespace kelo {
namespace {

constexpr char kLibrary[] = "libkelo.mempool.so";

// Two of them are called; a library without the others is not the one that this code knows.
struct MemoryLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(ozkLegacyMemMgrCreate);
  KELO_SYMBOL(ozkLegacyMemMgrCreateV1);
  KELO_SYMBOL(ozkLegacyMemMgrCreateV2);
  KELO_SYMBOL(ozkLegacyMemAlloc);
  KELO_SYMBOL(ozkLegacyMemFree);
  KELO_SYMBOL(ozkLegacyMemMgrDestroy);
  KELO_SYMBOL(ozkLegacyGetMaxAllocMemSize);
  KELO_SYMBOL(ozkLegacyMemGetUsedSize);
  KELO_SYMBOL(ozkLegacyMemDumpMemMgrStack);
};

// Looked for once in the life of the process, so that a block always returns to the allocator that made it.
const MemoryLibrary& memoryManager() {
  static const MemoryLibrary library = [] {
    MemoryLibrary opened(kLibrary);
    if (opened.missing())
      cvPrint(kLogDebug, "Failed to load symbol  %s", opened.missing());
    else if (!opened.complete())
      cvPrint(kLogDebug, "Failed to dlopen %s", kLibrary);
    return opened;
  }();
  return library;
}

}  // namespace

void* cvAllocate(void* manager, int64_t size, const char* tag, std::source_location at) {
  if (size < 1 || size > INT32_MAX) return nullptr;
  const MemoryLibrary& library = memoryManager();
  return library.complete() ? library.ozkLegacyMemAlloc(manager, static_cast<int32_t>(size), 0, 0, tag,
                                                        static_cast<int32_t>(at.line()))
                            : guardedMalloc(size);
}

void cvRelease(void* manager, void* block) {
  const MemoryLibrary& library = memoryManager();
  if (library.complete())
    library.ozkLegacyMemFree(manager, block);
  else
    guardedFree(block);
}

}  // namespace kelo
