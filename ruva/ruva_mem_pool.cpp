/*
 * Hands out memory from one buffer cut into a chain of cells, or from the heap, and keeps returned
 * heap blocks for reuse. Cells lie back to back, so a header's size leads to the next header, and
 * a used cell of size 0 ends the chain. Allocation takes the first free cell that is large enough;
 * release merges it with free neighbours, so free cells don't pile up as fragments. LayerMemory
 * chooses between the pool and another resource by the calling thread.
 */
#include "ruva/ruva_mem_pool.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <new>
#include <utility>

#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr int64_t kAlignment = 32;
// Itself a multiple of 32, so rounding an accepted size up can't exceed it.
constexpr int64_t kLargestBlock = (int64_t{1} << 31) - kAlignment;

constexpr int64_t roundedDown(int64_t size) { return size / kAlignment * kAlignment; }
constexpr int64_t roundedUp(int64_t size) { return roundedDown(size + kAlignment - 1); }

}  // namespace

ruva_memp::ruva_memp(void* buffer, int64_t size) {
  if (!buffer && size > 0) {
    own_.reset(new (std::nothrow) uint8_t[static_cast<size_t>(size)]);
    buffer = own_.get();
    if (!buffer) RUVA_LOG("[FATALERROR] ruva_memp alloc failed.");
  }
  const int64_t skipped = -reinterpret_cast<intptr_t>(buffer) & (kAlignment - 1);
  // Room is needed for the first header and the end marker. 127 bytes from an address one past a
  // multiple of 32 lose 31, and the remaining 96 less 64 leave one cell of 32.
  const int64_t cell = roundedDown(size - skipped) - 2 * int64_t{sizeof(CellHeader)};
  if (!buffer || cell < kAlignment) {
    RUVA_LOG("[FATALERROR] ruva_memp: mSize is not large enough");
    return;
  }
  first_ = new (static_cast<uint8_t*>(buffer) + skipped) CellHeader{cell, false};
  new (first_->next()) CellHeader{0, true};
}

void* ruva_memp::just_alloc(int64_t size) {
  if (size <= 0 || size > kLargestBlock || !first_) {
    RUVA_LOG("dwSize = %lld, pCellHeader = %p", static_cast<long long>(size), static_cast<void*>(first_));
    return nullptr;
  }
  size = roundedUp(size);
  CellHeader* cell = first_;
  while (cell->size != 0 && (cell->used || cell->size < size)) cell = cell->next();
  if (cell->size == 0) {
    RUVA_LOG("RUVA Alloc failed.");
    return nullptr;
  }
  // Splitting needs room for a header and at least 32 bytes. A 96-byte cell that serves 64 has a
  // rest of 0 and is handed out whole.
  const int64_t rest = cell->size - size - int64_t{sizeof(CellHeader)};
  cell->used = true;
  if (rest >= kAlignment) {
    // The size has to shrink first, since next() finds the place of the new header by it.
    cell->size = size;
    new (cell->next()) CellHeader{rest, false};
  }
  return cell + 1;
}

void ruva_memp::just_free(void* block) {
  CellHeader* before = nullptr;
  // Walking the chain, rather than reading a header in front of the pointer, means that a foreign
  // or already merged block is logged and left alone.
  CellHeader* cell = first_;
  while (cell && cell->size != 0 && cell + 1 != block) before = cell, cell = cell->next();
  if (!cell || cell->size == 0 || !cell->used) {
    RUVA_LOG("ptr = %p, pCellHeader = %p", block, static_cast<void*>(first_));
    return;
  }
  cell->used = false;
  const auto takeNext = [](CellHeader* into) { into->size += int64_t{sizeof(CellHeader)} + into->next()->size; };
  // The following cell is merged first, so that the one before takes over the combined size. The
  // end marker counts as used and stops merging there.
  if (!cell->next()->used) takeNext(cell);
  if (before && !before->used) takeNext(before);
}

void RuvaRelease::operator()(void* block) const { pool ? pool->just_free(block) : std::free(block); }

RuvaBlock mem_alloc(ruva_memp* pool, int64_t size) {
  void* block = nullptr;
  size = std::max(size, int64_t{1});  // a network may find nothing, and go on with that
  if (size <= kLargestBlock) block = pool ? pool->just_alloc(size) : std::malloc(static_cast<size_t>(size));
  if (!block) throw std::bad_alloc();
  return {block, {pool}};
}

KeptBlocks::~KeptBlocks() {
  for (Block* block : kept_)
    while (block) ::operator delete(std::exchange(block, block->next));
}

void* KeptBlocks::do_allocate(size_t bytes, size_t) {
  // The exponent of the next power of two: 100 bytes give bit_width(99) = 7, a block of 128. The
  // minimum leaves room for the link that a kept block holds.
  const auto kind = static_cast<size_t>(std::bit_width(std::max(bytes, sizeof(Block)) - 1));
  if (kind >= kept_.size()) return ::operator new(bytes);
  {
    const std::lock_guard guard(lock_);
    if (Block* block = kept_[kind]) return std::exchange(kept_[kind], block->next);
  }
  // The full power of two is allocated, so the block can later serve any request of its kind.
  return ::operator new (size_t{1} << kind);
}

void KeptBlocks::do_deallocate(void* memory, size_t bytes, size_t) {
  const auto kind = static_cast<size_t>(std::bit_width(std::max(bytes, sizeof(Block)) - 1));
  if (kind >= kept_.size()) return ::operator delete(memory);
  const std::lock_guard guard(lock_);
  kept_[kind] = new (memory) Block{kept_[kind]};
}

void* LayerMemory::do_allocate(size_t bytes, size_t alignment) {
  if (!isPooled()) return others_.allocate(bytes, alignment);
  void* const block = pool_->just_alloc(static_cast<int64_t>(bytes));
  return block ? block : throw std::bad_alloc();
}

void LayerMemory::do_deallocate(void* memory, size_t bytes, size_t alignment) {
  // The thread is checked again here, so a block must be given back on the same side, pool or
  // others, that it was taken from.
  isPooled() ? pool_->just_free(memory) : others_.deallocate(memory, bytes, alignment);
}

}  // namespace kelo
