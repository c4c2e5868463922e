/*
 * Runs tasks one after another, each spread over many threads. Threads claim the active task's
 * items by counting toClaim_ down, and whoever finishes the last item activates the next waiting
 * task. Workers sleep on calls_, and the owner in sync on outstanding_.
 */
#include "imagelib/threads/workload.h"

#include "imagelib/threads/affinity.h"

namespace vthreadpool {

int32_t Workload::enqueue(vthreadpool_function* function, void* argument, uint32_t items) {
  if (items == 0) return -1;
  std::lock_guard guard(lock_);
  if (waitingCount_ == kMostWaiting) return -1;
  waiting_[(firstWaiting_ + waitingCount_++) % kMostWaiting] = {function, argument, items};
  if (outstanding_++ == 0) activateNext();
  // After INT32_MAX comes 0, so ids never turn negative, which would mean a refusal or, in sync,
  // all tasks.
  lastId_ = (lastId_ + 1) & INT32_MAX;
  return lastId_;
}

void Workload::activateNext() {
  active_ = waiting_[firstWaiting_];
  firstWaiting_ = (firstWaiting_ + 1) % kMostWaiting;
  --waitingCount_;
  // Set before toClaim_, as items can be claimed and finished from the moment that one is set.
  toFinish_.store(active_.items, std::memory_order_release);
  toClaim_.store(active_.items, std::memory_order_release);
  callWorkers();
}

void Workload::callWorkers() {
  ++calls_;
  calls_.notify_all();
}

bool Workload::runOneItem(uint32_t threadIndex) {
  uint32_t left = toClaim_.load(std::memory_order_acquire);
  do {
    if (left == 0) return false;
  } while (!toClaim_.compare_exchange_weak(left, left - 1, std::memory_order_acq_rel));
  // Of 5 items, the claim that finds 5 left runs item 0, and the one that finds 1 left runs item
  // 4.
  active_.function(active_.argument, active_.items - left, threadIndex);
  if (toFinish_.fetch_sub(1, std::memory_order_acq_rel) == 1) finishTask();
  return true;
}

void Workload::finishTask() {
  {
    std::lock_guard guard(lock_);
    if (outstanding_ > 1) activateNext();
    --outstanding_;
  }
  outstanding_.notify_all();
}

void Workload::sync(int32_t id) {
  // Tasks finish in the order of their ids, so the outstanding ones are always the latest.
  const int32_t laterTasks = id < 0 ? 0 : (lastId_ - id) & INT32_MAX;
  // With 7 as the last id, a sync on 5 ends when at most 2 tasks are outstanding.
  for (int32_t outstanding; (outstanding = outstanding_) > laterTasks;)
    if (!withCaller_ || !runOneItem(0)) outstanding_.wait(outstanding);
}

void Workload::execute(uint32_t threadIndex) {
  if (cpuMask_) kelo::pinThread(cpuMask_);
  while (!stopped_) {
    const uint32_t calls = calls_;  // read before looking for work: no later call is missed
    while (runOneItem(threadIndex)) {
    }
    if (!stopped_) calls_.wait(calls);
  }
}

void Workload::stop() {
  // Set before the call, so that a woken worker sees it.
  stopped_ = true;
  callWorkers();
}

}  // namespace vthreadpool
