/*
 * Serves memory requests from a pool library loaded at run time, or from the heap when there is no
 * handle or no usable library. Both malloc and free choose the side by asking PoolLibrary::of with
 * the same handle, so a block goes back to where it came from. This holds as long as the handle
 * doesn't change between the two calls.
 */
#include <dlfcn.h>

#include <cstdlib>

#include "phone/oqe.h"

namespace oqe {
namespace {

constexpr int32_t kAllocKind = 6;  // what the pool library expects

// The pool library alone knows what a caller's handle means. Where a phone has none, all memory is the heap's.
struct PoolLibrary {
  void* (*alloc)(void* pool, uint32_t size, const char* module, const char* name, int64_t flags, int32_t kind,
                 uint32_t* given) = nullptr;
  int32_t (*free)(void* pool, void* memory) = nullptr;

  PoolLibrary() {
    void* library = dlopen("libkelo.mempool.so", RTLD_NOW);
    if (!library) return;
    alloc = reinterpret_cast<decltype(alloc)>(dlsym(library, "MemPoolAlloc"));
    free = reinterpret_cast<decltype(free)>(dlsym(library, "MemPoolFree"));
  }

  static const PoolLibrary* of(void* handle) {
    if (!handle) return nullptr;
    static const PoolLibrary library;
    // Both symbols or neither: with one alone, pool memory could end up in std::free.
    return library.alloc && library.free ? &library : nullptr;
  }
};

}  // namespace

MemAlloctor::MemAlloctor(void* handle, const char* module, const char* name)
    : handle(handle), module_(module), name_(name) {}

void* MemAlloctor::malloc(size_t size) {
  const PoolLibrary* library = PoolLibrary::of(handle);
  if (!library) return std::malloc(size);
  // The pool takes 32-bit sizes; the cast alone would turn 4 GiB + 16 into 16.
  if (size > UINT32_MAX) return nullptr;
  uint32_t given = 0;
  return library->alloc(handle, static_cast<uint32_t>(size), module_.c_str(), name_.c_str(), 0, kAllocKind, &given);
}

void MemAlloctor::free(void* memory) {
  const PoolLibrary* library = PoolLibrary::of(handle);
  if (library)
    library->free(handle, memory);
  else
    std::free(memory);
}

}  // namespace oqe
