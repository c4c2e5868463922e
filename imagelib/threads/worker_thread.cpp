/*
 * Keeps kernel threads alive from one pool to the next. A WorkerThread sleeps until assign gives
 * it a workload, executes that until it is stopped, and sleeps again; its fields are shared under
 * one lock and one condition variable. Between pools it waits in the ThreadCache.
 */
#include "imagelib/threads/worker_thread.h"

#include <pthread.h>
#include <unistd.h>

#include <string>
#include <utility>

namespace vthreadpool {

WorkerThread::~WorkerThread() {
  {
    std::lock_guard guard(lock_);
    stopped_ = true;
  }
  changed_.notify_all();
  thread_.join();
}

void WorkerThread::assign(std::shared_ptr<Workload> workload, uint32_t index) {
  {
    std::lock_guard guard(lock_);
    next_ = std::move(workload);
    index_ = index;
  }
  changed_.notify_all();
}

int32_t WorkerThread::threadId() {
  std::unique_lock lock(lock_);
  changed_.wait(lock, [this] { return threadId_ != 0; });
  return threadId_;
}

void WorkerThread::thread_main() {
  std::unique_lock lock(lock_);
  threadId_ = gettid();
  pthread_setname_np(pthread_self(), ("Beauty_" + std::to_string(threadId_)).substr(0, 15).c_str());
  changed_.notify_all();
  for (;;) {
    changed_.wait(lock, [this] { return next_ || stopped_; });
    // A workload that was assigned before the stop is still executed.
    if (!next_) return;
    std::shared_ptr<Workload> workload = std::exchange(next_, nullptr);
    const uint32_t index = index_;
    lock.unlock();
    workload->execute(index);
    // Let go before sleeping, or an idle thread would keep a finished pool's workload alive.
    workload.reset();
    lock.lock();
  }
}

ThreadCache& ThreadCache::get() {
  static ThreadCache cache;
  return cache;
}

std::unique_ptr<WorkerThread> ThreadCache::take() {
  {
    std::lock_guard guard(lock_);
    if (!idle_.empty()) {
      std::unique_ptr<WorkerThread> worker = std::move(idle_.back());
      idle_.pop_back();
      return worker;
    }
  }
  return std::make_unique<WorkerThread>();
}

void ThreadCache::giveBack(std::unique_ptr<WorkerThread> worker) {
  std::lock_guard guard(lock_);
  // A ninth idle worker is destroyed, which joins its thread; its workload must have been stopped
  // by then.
  if (idle_.size() < kMostIdle) idle_.push_back(std::move(worker));
}

}  // namespace vthreadpool
