// The tasks of one pool: their queue, and the handing out of the active task's items.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>

#include "kelo/thread_pool.h"

namespace vthreadpool {

class Workload {
 public:
  Workload(bool withCaller, uint32_t cpuMask) : withCaller_(withCaller), cpuMask_(cpuMask) {}

  int32_t enqueue(vthreadpool_function* function, void* argument, uint32_t items);
  void sync(int32_t id);
  // Runs items on the calling worker until the workload is stopped.
  void execute(uint32_t threadIndex);
  void stop();

 private:
  struct Task {
    vthreadpool_function* function;
    void* argument;
    uint32_t items;
  };
  static constexpr uint32_t kMostWaiting = 16;

  // False when every item of the active task has been handed out.
  bool runOneItem(uint32_t threadIndex);
  void finishTask();
  void activateNext();  // under the lock
  void callWorkers();

  const bool withCaller_;
  const uint32_t cpuMask_;

  std::mutex lock_;  // of the queue
  std::array<Task, kMostWaiting> waiting_;
  uint32_t firstWaiting_ = 0;
  uint32_t waitingCount_ = 0;
  int32_t lastId_ = 0;

  // The active task changes only when all of its items are finished, so whoever has claimed one may read it.
  Task active_ = {};
  alignas(64) std::atomic<uint32_t> toClaim_ = 0;
  alignas(64) std::atomic<uint32_t> toFinish_ = 0;
  std::atomic<int32_t> outstanding_ = 0;  // tasks queued and not yet finished; the owner sleeps on it
  std::atomic<uint32_t> calls_ = 0;       // to the workers, which sleep on it: for a task, or to stop
  std::atomic<bool> stopped_ = false;
};

}  // namespace vthreadpool
