// The camera stack's computer-vision library: work memory, images, tasks on threads, the pyramid's way back.
#pragma once

#include "kelo/image.h"

// Memory for vector code, aligned to 64 bytes and not cleared; null when there is none.
KELO_API void* ozkMMap(int64_t size);
KELO_API void ozkMUnMap(void* memory);

// BGR, gray, NV21 or YV12 with unpadded rows; without planes when the size or the format is bad or memory ran out.
KELO_API ozkImage ozkImageCreate(int32_t width, int32_t height, uint32_t format);
KELO_API int32_t ozkImageFree(ozkImage* image);  // 3: there was nothing to free

// Fills a BGR image from one of another size. Mode 2 is bilinear, the only one.
KELO_API int32_t ozkResize(const ozkImage* source, ozkImage* target, int32_t mode);

typedef int64_t ozkTaskFunction(void* argument, void* reserved);

// The first argument is null. Null when the threads can't be started.
KELO_API void* ozkMultithreadInit(void* reserved, int32_t threads);
// Queues a call and returns its id.
KELO_API int32_t ozkJoinTask(void* handle, ozkTaskFunction* function, void* argument);
// Returns when the task has finished.
KELO_API int32_t ozkSynchronizeTask(void* handle, int32_t task);
// Finishes what is queued first.
KELO_API int32_t ozkMultithreadUninit(void* handle);

// Rebuilds a level of a Laplacian pyramid from its signed detail and the next coarser level, all 8-bit gray. The size
// is the level's width | height << 32. The output may be the detail.
KELO_API int32_t ozkSynthesisBlockExp(const ozkImage* detail, int64_t reserved, int64_t size, const ozkImage* coarse,
                                      ozkImage* output);
