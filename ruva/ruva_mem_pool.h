// Memory of a network's tensors: from a buffer of a fixed size where the host gives one, else from the heap.
#pragma once

#include <cstdint>
#include <memory>

namespace kelo {

// Blocks inside a buffer that stays the caller's, aligned to 32 bytes. Not for several threads at once.
class ruva_memp {
 public:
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

  CellHeader* first_ = nullptr;
};

struct RuvaRelease {
  ruva_memp* pool = nullptr;
  void operator()(void* block) const;
};
using RuvaBlock = std::unique_ptr<void, RuvaRelease>;

// From the heap without a pool. Throws std::bad_alloc when there is no such block left.
RuvaBlock mem_alloc(ruva_memp* pool, int64_t size);

}  // namespace kelo
