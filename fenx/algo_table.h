// The algorithm objects that a handle may hold.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fenx/base/algo_interface.h"
#include "fenx/base/fenx_context.h"

namespace kelo {

// When an object reads the frame as it came, which then has to be kept.
enum class ReadsOriginal : uint8_t {
  kNever,
  kAfterOthers,  // have changed the frame
  kAfterItself,
};

struct AlgoKind {
  uint32_t abilities;  // KeloFenxAbility bits, any of which asks for the object
  ReadsOriginal readsOriginal;
  // Whether the frame has settings for it, and the faces that it can't do without.
  bool (*hasWork)(const KeloFenxProcParam& frame, const Vision& vision);
  std::unique_ptr<AlgoInterface> (*make)(void* allocator, FenxContext& context);
};

// In the order in which they work on a frame.
std::span<const AlgoKind> algoTable();

}  // namespace kelo
