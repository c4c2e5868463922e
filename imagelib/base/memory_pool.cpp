/*
 * Forwards allocations to a memory-pool library opened at run time, or to malloc and free when it
 * can't be used. That is settled once, at the first lookup, so memory goes back to the side that
 * it came from. For poolAlloc and poolFree a null pool means the heap, without any lookup.
 */
#include "imagelib/base/memory_pool.h"

#include <cstdlib>

#include "imagelib/base/log.h"
#include "kelo/image.h"

namespace {

constexpr char kModule[] = "FBCommon";
constexpr int32_t kAllocKind = 6;  // what the pool library expects of this module

}  // namespace

VFaceMemPoolSymbols::VFaceMemPoolSymbols(const char* path) : library_(path) {
  // A missing symbol is reported apart from a library that didn't open. Success goes through
  // error() too, so it prints at the default level.
  if (library_.complete())
    kelo::imageLog.error("dlopen %s ok && load symbol OK handle %p!!!", path, library_.handle());
  else if (!library_.missing())
    kelo::imageLog.error("Failed to dlopen %s", path);
  else
    kelo::imageLog.error("Failed to load symbol  %s", library_.missing());
}

VFaceMemPoolSymbols* VFaceMemPoolSymbols::instance() {
  // Constructed once even when several threads arrive together. A failed load is not tried again,
  // but the line below is logged at each call.
  static VFaceMemPoolSymbols symbols("libkelo.mempool.so");
  if (symbols.library_.complete()) return &symbols;
  kelo::imageLog.error("VFaceMemPoolSymbols instance fail !!!\r\n");
  return nullptr;
}

void* VFaceMemPoolSymbols::alloc(void* pool, uint32_t size, const char* tag, int64_t flags) const {
  uint32_t ignored = 0;
  return library_.MemPoolAlloc(pool, size, kModule, tag, flags, kAllocKind, &ignored);
}

int32_t VFaceMemPoolSymbols::free(void* pool, void* memory) const { return library_.MemPoolFree(pool, memory); }

int32_t VFaceMemPoolSymbols::cacheSyncStart(void* pool, void* memory) const {
  return library_.MemPoolCpuCacheSyncStart(pool, memory);
}

int32_t VFaceMemPoolSymbols::cacheSyncEnd(void* pool, void* memory) const {
  return library_.MemPoolCpuCacheSyncEnd(pool, memory);
}

void* keloMemPoolAlloc(void* pool, uint32_t size, int64_t flags, const char* tag) {
  const VFaceMemPoolSymbols* symbols = VFaceMemPoolSymbols::instance();
  return symbols ? symbols->alloc(pool, size, tag, flags) : malloc(size);
}

int32_t keloMemPoolFree(void* pool, void* memory) {
  if (const VFaceMemPoolSymbols* symbols = VFaceMemPoolSymbols::instance()) return symbols->free(pool, memory);
  free(memory);
  return 0;
}

int32_t keloMemPoolCpuCacheSyncStart(void* pool, void* memory) {
  const VFaceMemPoolSymbols* symbols = VFaceMemPoolSymbols::instance();
  return symbols ? symbols->cacheSyncStart(pool, memory) : -1;
}

int32_t keloMemPoolCpuCacheSyncEnd(void* pool, void* memory) {
  const VFaceMemPoolSymbols* symbols = VFaceMemPoolSymbols::instance();
  return symbols ? symbols->cacheSyncEnd(pool, memory) : -1;
}

namespace kelo {

void* poolAlloc(void* pool, int64_t size, const char* tag) {
  // The upper limit keeps the cast to uint32_t from losing bits: 4 GiB would become 0.
  if (size < 1 || size > INT32_MAX) return nullptr;
  return pool ? keloMemPoolAlloc(pool, static_cast<uint32_t>(size), 0, tag) : malloc(static_cast<size_t>(size));
}

// Needs the same pool as poolAlloc got, since null or not decides who releases the memory.
void poolFree(void* pool, void* memory) {
  if (pool)
    keloMemPoolFree(pool, memory);
  else
    free(memory);
}

}  // namespace kelo
