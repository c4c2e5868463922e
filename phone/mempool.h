// The phone's library of memory pools, with one family of functions for the image engines and an older one for the
// computer-vision base.
#pragma once

#include "kelo/api.h"

KELO_API void* MemPoolAlloc(void* pool, uint32_t size, const char* module, const char* tag, int64_t flags, int32_t kind,
                            uint32_t* reserved);
KELO_API int32_t MemPoolFree(void* pool, void* memory);
KELO_API int32_t MemPoolCpuCacheSyncStart(void* pool, void* memory);
KELO_API int32_t MemPoolCpuCacheSyncEnd(void* pool, void* memory);

KELO_API void* ozkLegacyMemAlloc(void* manager, int32_t size, int32_t reserved1, int32_t reserved2, const char* tag,
                                 int32_t line);
KELO_API void ozkLegacyMemFree(void* manager, void* memory);
// Nobody here calls the rest of the older family, but a library without it isn't the one that is meant.
KELO_API void ozkLegacyMemMgrCreate(void);
KELO_API void ozkLegacyMemMgrCreateV1(void);
KELO_API void ozkLegacyMemMgrCreateV2(void);
KELO_API void ozkLegacyMemMgrDestroy(void);
KELO_API void ozkLegacyGetMaxAllocMemSize(void);
KELO_API void ozkLegacyMemGetUsedSize(void);
KELO_API void ozkLegacyMemDumpMemMgrStack(void);
