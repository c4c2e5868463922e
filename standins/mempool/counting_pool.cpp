/*
 * Serves memory from malloc and records for each block its pool and tag. Both families of
 * functions end in the same allocate and release, so they share one table under one lock.
 * Releasing or synchronizing a block checks it against the table, and a mismatch ends the program.
 */
#include "standins/mempool/counting_pool.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>

#include "phone/mempool.h"

namespace {

struct Block {
  const void* pool;
  std::string tag;
};

std::mutex lock;
std::map<void*, Block> blocks;

// The tag is stored as a string and must not be null. A failed malloc is returned as null and
// leaves no record.
void* allocate(void* pool, uint32_t size, const char* tag) {
  void* memory = malloc(size);
  std::lock_guard guard(lock);
  if (memory) blocks[memory] = {pool, tag};
  return memory;
}

// The caller holds the lock. Returns only when the block is known and belongs to this pool.
void check(void* pool, void* memory) {
  const auto found = blocks.find(memory);
  if (found == blocks.end())
    fprintf(stderr, "memory pool: %p is no block of a pool\n", memory);
  else if (found->second.pool != pool)
    fprintf(stderr, "memory pool: %s's block of pool %p was handed to pool %p\n", found->second.tag.c_str(),
            found->second.pool, pool);
  else
    return;
  abort();
}

void release(void* pool, void* memory) {
  if (!memory) return;
  std::lock_guard guard(lock);
  check(pool, memory);
  // With the record gone, a second release of the same address is caught as no block of a pool,
  // unless malloc has given it out again.
  blocks.erase(memory);
  free(memory);
}

int32_t synchronize(void* pool, void* memory) {
  std::lock_guard guard(lock);
  // There is no cache to synchronize here; the call only proves that the block is the pool's.
  check(pool, memory);
  return 0;
}

}  // namespace

std::vector<std::string> liveBlocks(const void* pool) {
  std::lock_guard guard(lock);
  std::vector<std::string> tags;
  for (const auto& [memory, block] : blocks)
    if (block.pool == pool) tags.push_back(block.tag);
  // The map is ordered by address, which varies from run to run; sorting makes the list fit for
  // comparison. Equal tags stay, one per block.
  std::sort(tags.begin(), tags.end());
  return tags;
}

void* MemPoolAlloc(void* pool, uint32_t size, const char*, const char* tag, int64_t, int32_t, uint32_t*) {
  return allocate(pool, size, tag);
}

int32_t MemPoolFree(void* pool, void* memory) {
  release(pool, memory);
  return 0;
}

int32_t MemPoolCpuCacheSyncStart(void* pool, void* memory) { return synchronize(pool, memory); }
int32_t MemPoolCpuCacheSyncEnd(void* pool, void* memory) { return synchronize(pool, memory); }

void* ozkLegacyMemAlloc(void* manager, int32_t size, int32_t, int32_t, const char* tag, int32_t) {
  return allocate(manager, static_cast<uint32_t>(size), tag);
}

void ozkLegacyMemFree(void* manager, void* memory) { release(manager, memory); }

// The rest of the older family must be there, but nobody calls it.
void ozkLegacyMemMgrCreate() { abort(); }
void ozkLegacyMemMgrCreateV1() { abort(); }
void ozkLegacyMemMgrCreateV2() { abort(); }
void ozkLegacyMemMgrDestroy() { abort(); }
void ozkLegacyGetMaxAllocMemSize() { abort(); }
void ozkLegacyMemGetUsedSize() { abort(); }
#ifndef LACKS_STACK_DUMP
void ozkLegacyMemDumpMemMgrStack() { abort(); }
#endif
