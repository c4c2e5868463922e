#include "imagelib/threads/workload.h"

#include "imagelib/threads/affinity.h"

namespace vthreadpool {

int32_t Workload::enqueue(vthreadpool_function* function, void* argument, uint32_t items) {
  if (items == 0) return -1;
  std::lock_guard guard(lock_);
  if (waitingCount_ == kMostWaiting) return -1;
  waiting_[(firstWaiting_ + waitingCount_++) % kMostWaiting] = {function, argument, items};
  if (outstanding_++ == 0) activateNext();
  lastId_ = (lastId_ + 1) & INT32_MAX;
  return lastId_;
}

void Workload::activateNext() {
  active_ = waiting_[firstWaiting_];
  firstWaiting_ = (firstWaiting_ + 1) % kMostWaiting;
  --waitingCount_;
  toFinish_.store(active_.items, std::memory_order_release);
  toClaim_.store(active_.items, std::memory_order_release);
  workReady_.notify_all();
}

bool Workload::runOneItem(uint32_t threadIndex) {
  uint32_t left = toClaim_.load(std::memory_order_acquire);
  do {
    if (left == 0) return false;
  } while (!toClaim_.compare_exchange_weak(left, left - 1, std::memory_order_acq_rel));
  active_.function(active_.argument, active_.items - left, threadIndex);
  if (toFinish_.fetch_sub(1, std::memory_order_acq_rel) == 1) finishTask();
  return true;
}

void Workload::finishTask() {
  std::lock_guard guard(lock_);
  if (--outstanding_ > 0) activateNext();
  taskDone_.notify_all();
}

// Tasks finish in the order of their ids, so the outstanding ones are always the latest.
bool Workload::isFinished(int32_t id) const {
  const int32_t laterTasks = id < 0 ? 0 : (lastId_ - id) & INT32_MAX;
  return laterTasks >= outstanding_;
}

void Workload::sync(int32_t id) {
  while (!isFinished(id)) {
    if (withCaller_ && runOneItem(0)) continue;
    std::unique_lock lock(lock_);
    taskDone_.wait(lock, [&] { return isFinished(id) || (withCaller_ && toClaim_ > 0); });
  }
}

void Workload::execute(uint32_t threadIndex) {
  if (cpuMask_) kelo::pinThread(cpuMask_);
  for (;;) {
    while (runOneItem(threadIndex)) {
    }
    std::unique_lock lock(lock_);
    workReady_.wait(lock, [&] { return toClaim_ > 0 || stopped_; });
    if (stopped_) return;
  }
}

void Workload::stop() {
  std::lock_guard guard(lock_);
  stopped_ = true;
  workReady_.notify_all();
}

}  // namespace vthreadpool
