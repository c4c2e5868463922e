#include "ruva/ruva_mem_pool.h"

#include <algorithm>
#include <cstdlib>
#include <new>

#include "ruva/ruva_log.h"

namespace kelo {
namespace {

constexpr int64_t kAlignment = 32;
constexpr int64_t kLargestBlock = (int64_t{1} << 31) - kAlignment;

constexpr int64_t roundedDown(int64_t size) { return size / kAlignment * kAlignment; }
constexpr int64_t roundedUp(int64_t size) { return roundedDown(size + kAlignment - 1); }

}  // namespace

ruva_memp::ruva_memp(void* buffer, int64_t size) {
  const int64_t skipped = -reinterpret_cast<intptr_t>(buffer) & (kAlignment - 1);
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
  const int64_t rest = cell->size - size - int64_t{sizeof(CellHeader)};
  cell->used = true;
  if (rest >= kAlignment) {
    cell->size = size;
    new (cell->next()) CellHeader{rest, false};
  }
  return cell + 1;
}

void ruva_memp::just_free(void* block) {
  CellHeader* before = nullptr;
  CellHeader* cell = first_;
  while (cell && cell->size != 0 && cell + 1 != block) before = cell, cell = cell->next();
  if (!cell || cell->size == 0 || !cell->used) {
    RUVA_LOG("ptr = %p, pCellHeader = %p", block, static_cast<void*>(first_));
    return;
  }
  cell->used = false;
  const auto takeNext = [](CellHeader* into) { into->size += int64_t{sizeof(CellHeader)} + into->next()->size; };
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

}  // namespace kelo
