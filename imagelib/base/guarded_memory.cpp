/*
 * Puts a header with the size and a guard before each block, and a second guard behind it. Release
 * finds both through the header and checks them; damage is reported, but the memory is freed all
 * the same.
 */
#include "imagelib/base/guarded_memory.h"

#include <cstdlib>

#include "imagelib/base/cv_log.h"

namespace kelo {
namespace {

constexpr int kGuardBytes = 16;

// Lies before the caller's bytes, which keep the alignment of malloc; a second guard follows them.
struct Header {
  int64_t size;
  // Starts at offset 16 and ends where the block begins, so `block[-1]` is `guard[15]`.
  alignas(16) uint8_t guard[kGuardBytes];
};

constexpr uint8_t guardByte(int i) { return static_cast<uint8_t>(2 * (i + 1)); }

void writeGuard(uint8_t* guard) {
  for (int i = 0; i < kGuardBytes; ++i) guard[i] = guardByte(i);
}

void checkGuard(const uint8_t* guard, const char* end) {
  for (int i = 0; i < kGuardBytes; ++i)
    if (guard[i] != guardByte(i))
      cvPrint(kLogError, "error, memory out of %s bounds  %d to %d\n", end, guardByte(i), guard[i]);
}

}  // namespace

void* guardedMalloc(int64_t size) {
  if (size < 1) return nullptr;
  auto* header = static_cast<Header*>(malloc(sizeof(Header) + static_cast<size_t>(size) + kGuardBytes));
  if (!header) return nullptr;
  header->size = size;
  auto* block = reinterpret_cast<uint8_t*>(header + 1);
  writeGuard(header->guard);
  writeGuard(block + size);
  return block;
}

void guardedFree(void* block) {
  if (!block) return;
  // Steps back over the 32 bytes of the header, so only blocks from guardedMalloc may come here.
  Header* header = static_cast<Header*>(block) - 1;
  checkGuard(header->guard, "head");
  checkGuard(static_cast<uint8_t*>(block) + header->size, "tail");
  free(header);
}

}  // namespace kelo
