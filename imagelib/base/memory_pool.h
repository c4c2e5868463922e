// Memory of the caller's pool, or of malloc where there is none.
#pragma once

#include <cstdint>

#include "imagelib/base/symbol_library.h"
#include "kelo/api.h"
#include "phone/mempool.h"

// The functions of the optional memory-pool library, looked for once in the life of the process.
class VFaceMemPoolSymbols {
 public:
  // Null when the library is absent.
  KELO_EXPORT static VFaceMemPoolSymbols* instance();

  void* alloc(void* pool, uint32_t size, const char* tag, int64_t flags) const;
  int32_t free(void* pool, void* memory) const;
  int32_t cacheSyncStart(void* pool, void* memory) const;
  int32_t cacheSyncEnd(void* pool, void* memory) const;

 private:
  struct Library : kelo::SymbolLibrary {
    using SymbolLibrary::SymbolLibrary;
    KELO_SYMBOL(MemPoolAlloc);
    KELO_SYMBOL(MemPoolFree);
    KELO_SYMBOL(MemPoolCpuCacheSyncStart);
    KELO_SYMBOL(MemPoolCpuCacheSyncEnd);
  };

  explicit VFaceMemPoolSymbols(const char* path);

  Library library_;
};

namespace kelo {

// Null when `size` is below 1 or above what a pool can give, or when memory ran out.
void* poolAlloc(void* pool, int64_t size, const char* tag);
void poolFree(void* pool, void* memory);

}  // namespace kelo
