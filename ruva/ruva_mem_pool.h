// Memory of a network: from a buffer of a fixed size where the host asks for one, else from the heap.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <mutex>
#include <thread>

namespace kelo {

// Blocks inside a buffer, aligned to 32 bytes. Not for several threads at once.
class ruva_memp {
 public:
  // The buffer stays the caller's; without one, the pool has its own.
  ruva_memp(void* buffer, int64_t size);

  void* just_alloc(int64_t size);  // null when no free cell is large enough
  void just_free(void* block);

 private:
  // Stands in front of each block. The last one has no bytes and is never free.
  struct alignas(32) CellHeader {
    int64_t size;
    bool used;

    CellHeader* next() { return reinterpret_cast<CellHeader*>(reinterpret_cast<uint8_t*>(this + 1) + size); }
  };

  std::unique_ptr<uint8_t[]> own_;
  CellHeader* first_ = nullptr;
};

struct RuvaRelease {
  ruva_memp* pool = nullptr;
  void operator()(void* block) const;
};
using RuvaBlock = std::unique_ptr<void, RuvaRelease>;

// From the heap without a pool. Throws std::bad_alloc when there is no such block left.
RuvaBlock mem_alloc(ruva_memp* pool, int64_t size);

// Keeps the blocks that layers give back for the next ones: fresh memory costs more time than many of them take. For
// any number of threads.
class KeptBlocks : public std::pmr::memory_resource {
 public:
  ~KeptBlocks() override;

 private:
  struct Block {
    Block* next;
  };

  void* do_allocate(size_t bytes, size_t alignment) override;
  void do_deallocate(void* memory, size_t bytes, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  std::mutex lock_;
  std::array<Block*, 23> kept_ = {};  // of 2^i bytes; larger ones aren't kept
};

// What a layer takes on its own thread comes from the pool, if there is one, and what it takes on others doesn't, since
// the pool has no lock.
class LayerMemory : public std::pmr::memory_resource {
 public:
  LayerMemory(ruva_memp* pool, std::pmr::memory_resource& others) : pool_(pool), others_(others) {}

 private:
  bool isPooled() const { return pool_ && std::this_thread::get_id() == thread_; }

  void* do_allocate(size_t bytes, size_t alignment) override;
  void do_deallocate(void* memory, size_t bytes, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  ruva_memp* pool_;
  std::pmr::memory_resource& others_;
  const std::thread::id thread_ = std::this_thread::get_id();
};

}  // namespace kelo
