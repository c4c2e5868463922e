// Heap blocks with guard bytes at both ends: releasing one reports every guard byte that was overwritten.
#pragma once

#include <cstdint>

namespace kelo {

void* ozkGuardedMalloc(int64_t size);  // null when the size is below 1
void ozkGuardedFree(void* block);

}  // namespace kelo
