// A pool that runs tasks of many items on worker threads and on the thread that waits for them.
#ifndef KELO_THREAD_POOL_H
#define KELO_THREAD_POOL_H

#include "kelo/api.h"

typedef struct vthreadpool_handle vthreadpool_handle;

// Runs one item of a task. The thread index is 0 for the calling thread and differs between running threads.
typedef void vthreadpool_function(void* argument, uint32_t item, uint32_t thread);

enum { VTHREADPOOL_WITHOUT_CALLER = 1 };  // flag: the calling thread never runs items

// Every function takes a null pool: then all items run on the caller at once.
//
// cpuMask: bit i lets workers run on CPU i; 0 takes the creating thread's own CPUs. Null when `threads` is 0.
KELO_API vthreadpool_handle* vthreadpool_create(uint32_t threads, uint32_t flags, const char* name, uint32_t cpuMask);
KELO_API uint32_t vthreadpool_get_num_threads(const vthreadpool_handle* pool);
KELO_API void vthreadpool_get_tids(vthreadpool_handle* pool, int32_t* threadIds, uint32_t count);

// Queues a task and returns its id, or -1 when it has no items or 16 tasks are waiting already. Tasks run one after
// another in the order of their ids. One thread owns a pool: it alone enqueues, syncs and destroys.
KELO_API int32_t vthreadpool_enqueue_task(vthreadpool_handle* pool, vthreadpool_function* function, void* argument,
                                          uint32_t items);
// Returns when the task and all before it are finished; a negative id waits for all.
KELO_API void vthreadpool_sync_task(vthreadpool_handle* pool, int32_t id);
KELO_API void vthreadpool_destroy(vthreadpool_handle* pool);

// CPUs that the calling thread may run on, at least 1.
KELO_API uint32_t vthreadpool_get_num_cpus(void);

// Marks sections of work for the phone's performance library; nothing happens where there is none.
KELO_API void PerfProbeSectionBegin(const char* name);
KELO_API void PerfProbeSectionReset(const char* name);
KELO_API void PerfProbeSectionEnd(void);
KELO_API void PerfProbeAttachThreads(const int32_t* threadIds, int32_t count);

#endif
