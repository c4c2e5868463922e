/*
 * Puts a C interface on ThreadPool, which borrows workers from the ThreadCache, points them at one
 * shared Workload and gives them back when it is destroyed. Tasks then pass through that
 * Workload's enqueue and sync. A null handle is a valid pool of one thread, on which enqueueing
 * runs the items at once.
 */
#include "imagelib/threads/thread_pool.h"

#include <unistd.h>

#include <system_error>

#include "imagelib/threads/affinity.h"
#include "kelo/thread_pool.h"

namespace vthreadpool {

ThreadPool::ThreadPool(uint32_t threads, uint32_t flags, uint32_t cpuMask)
    : threads_(threads),
      withCaller_(!(flags & VTHREADPOOL_WITHOUT_CALLER)),
      workload_(std::make_shared<Workload>(withCaller_, cpuMask ? cpuMask : kelo::ownCpuMask())) {
  // All workers are taken before the first is assigned. If a thread can't be started, those taken
  // are still idle and can be joined; an assigned one would wait for a stop that never comes.
  for (uint32_t index = withCaller_ ? 1 : 0; index < threads; ++index) workers_.push_back(ThreadCache::get().take());
  // Of 4 threads, the caller is number 0 and the workers are 1 to 3; without the caller they are 0
  // to 3.
  uint32_t index = withCaller_ ? 1 : 0;
  for (auto& worker : workers_) worker->assign(workload_, index++);
}

ThreadPool::~ThreadPool() {
  // Stopped workers leave even when tasks are waiting, so everything must be finished first.
  workload_->sync(-1);
  workload_->stop();
  for (auto& worker : workers_) ThreadCache::get().giveBack(std::move(worker));
}

void ThreadPool::get_tids(int32_t* threadIds, uint32_t count) {
  uint32_t filled = 0;
  if (withCaller_ && count) threadIds[filled++] = gettid();
  // Entries beyond the pool's threads keep what the caller put there.
  for (auto& worker : workers_)
    if (filled < count) threadIds[filled++] = worker->threadId();
}

}  // namespace vthreadpool

namespace {

vthreadpool::ThreadPool* poolOf(const vthreadpool_handle* handle) {
  return const_cast<vthreadpool::ThreadPool*>(reinterpret_cast<const vthreadpool::ThreadPool*>(handle));
}

}  // namespace

vthreadpool_handle* vthreadpool_create(uint32_t threads, uint32_t flags, const char*, uint32_t cpuMask) {
  if (threads == 0) return nullptr;
  try {
    return reinterpret_cast<vthreadpool_handle*>(new vthreadpool::ThreadPool(threads, flags, cpuMask));
  } catch (const std::exception&) {  // no more threads: a null pool runs everything on the caller
    return nullptr;
  }
}

uint32_t vthreadpool_get_num_threads(const vthreadpool_handle* pool) { return pool ? poolOf(pool)->threads() : 1; }

void vthreadpool_get_tids(vthreadpool_handle* pool, int32_t* threadIds, uint32_t count) {
  if (pool)
    poolOf(pool)->get_tids(threadIds, count);
  else if (count)
    threadIds[0] = gettid();
}

int32_t vthreadpool_enqueue_task(vthreadpool_handle* pool, vthreadpool_function* function, void* argument,
                                 uint32_t items) {
  if (pool) return poolOf(pool)->workload().enqueue(function, argument, items);
  for (uint32_t item = 0; item < items; ++item) function(argument, item, 0);
  return 0;
}

void vthreadpool_sync_task(vthreadpool_handle* pool, int32_t id) {
  if (pool) poolOf(pool)->workload().sync(id);
}

void vthreadpool_destroy(vthreadpool_handle* pool) { delete poolOf(pool); }
