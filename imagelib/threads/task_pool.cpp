/*
 * Runs submitted tasks on a fixed set of threads. Each worker takes the oldest task under one
 * lock, calls it with no lock held and puts its id in a second ring, under its own lock, from
 * which waitForAny takes it. That ring has room for 32 ids, so a caller must collect them before
 * more pile up.
 */
#include "imagelib/threads/task_pool.h"

#include <pthread.h>
#include <sys/resource.h>

#include <algorithm>
#include <cstdio>
#include <system_error>

#include "imagelib/threads/affinity.h"
#include "imagelib/threads/soc.h"

namespace {

constexpr int kMostWorkers = 16;

}  // namespace

ozkTaskPool::ozkTaskPool(const ozkTaskPoolOptions& options) {
  const int workers = std::min({options.threads, kelo::configuredCpus(), kMostWorkers});
  try {
    // Each worker has its own copy of the options, as the caller's may be gone before the thread
    // reads them.
    for (int i = 0; i < workers; ++i) threads_.emplace_back([this, options] { work(options); });
  } catch (...) {
    // A half-built pool gets no destructor call, and destroying a running std::thread ends the
    // program, so those already started are joined here.
    stop();
    throw;
  }
}

ozkTaskPool::~ozkTaskPool() { stop(); }

void ozkTaskPool::stop() {
  {
    std::lock_guard guard(taskLock_);
    // Set under the lock, so that no worker can miss it between its check and its sleep.
    stopped_ = true;
  }
  taskReady_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

bool ozkTaskPool::submit(Function* function, void* argument, uint32_t id) {
  std::lock_guard guard(taskLock_);
  if (!tasks_.put({function, argument, id})) return false;
  taskReady_.notify_one();
  return true;
}

uint32_t ozkTaskPool::waitForAny() {
  std::unique_lock lock(resultLock_);
  resultReady_.wait(lock, [this] { return results_.count > 0; });
  return results_.take();
}

void ozkTaskPool::work(const ozkTaskPoolOptions& options) {
  pthread_setname_np(pthread_self(), options.name.substr(0, 15).c_str());
  if (options.priority) setpriority(PRIO_PROCESS, 0, options.priority);
  if (!options.cpus.empty()) kelo::setThreadAffinity(options.cpus.data(), static_cast<uint32_t>(options.cpus.size()));

  for (;;) {
    std::unique_lock lock(taskLock_);
    taskReady_.wait(lock, [this] { return tasks_.count > 0 || stopped_; });
    if (stopped_) return;
    const Task task = tasks_.take();
    lock.unlock();

    task.function(task.argument);
    {
      std::lock_guard guard(resultLock_);
      if (!results_.put(task.id)) puts("Task lost");
    }
    resultReady_.notify_one();
  }
}

std::unique_ptr<ozkTaskPool> ozkTaskPoolCreate(const ozkTaskPoolOptions& options) try {
  return options.threads < 1 ? nullptr : std::make_unique<ozkTaskPool>(options);
} catch (const std::exception&) {
  return nullptr;
}

std::unique_ptr<ozkTaskPool> ozkTaskPoolCreateBigCores(int threads) {
  ozkTaskPoolOptions options;
  options.threads = threads;
  uint32_t first, last;
  if (kelo::getBigCoreRange(&first, &last)) {
    // A range of 4 to 7 gives eight bytes, 0 0 0 0 1 1 1 1; without a range the list stays empty.
    options.cpus.resize(last + 1);
    std::fill(options.cpus.begin() + first, options.cpus.end(), 1);
  }
  return ozkTaskPoolCreate(options);
}
