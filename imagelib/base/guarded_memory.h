// Heap blocks with guard bytes at both ends: releasing one reports every guard byte that was overwritten.
#pragma once

#include <cstdint>

namespace kelo {

void* guardedMalloc(int64_t size);  // null when the size is below 1
void guardedFree(void* block);

}  // namespace kelo
