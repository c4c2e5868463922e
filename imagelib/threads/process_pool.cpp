/*
 * Holds the process's pool behind a lock that recreate and threads both take, so no count is read
 * from a pool that is being destroyed.
 */
#include "imagelib/threads/process_pool.h"

#include <unistd.h>

#include <algorithm>

#include "imagelib/threads/worker_thread.h"

namespace kelo {
namespace {

constexpr uint32_t kMostThreads = 8;

}  // namespace

KeloThreadPool& KeloThreadPool::instance() {
  vthreadpool::ThreadCache::get();  // made first, so that it outlives the pool, which gives its workers back
  static KeloThreadPool pool;
  return pool;
}

KeloThreadPool::~KeloThreadPool() { vthreadpool_destroy(pool_); }

void KeloThreadPool::recreate(uint32_t threads) {
  // sysconf gives -1 when it fails; one thread is then made.
  if (threads == 0) threads = static_cast<uint32_t>(std::max(sysconf(_SC_NPROCESSORS_ONLN), 1L));
  std::lock_guard guard(lock_);
  vthreadpool_destroy(pool_);
  pool_ = vthreadpool_create(std::min(threads, kMostThreads), 0, "KELOThreadPool", 0);
}

uint32_t KeloThreadPool::threads() {
  std::lock_guard guard(lock_);
  return vthreadpool_get_num_threads(pool_);
}

}  // namespace kelo
