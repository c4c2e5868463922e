// Threads that work for one pool after another, and the cache in which idle ones wait for the next pool.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "imagelib/threads/workload.h"

namespace vthreadpool {

class WorkerThread {
 public:
  WorkerThread() : thread_([this] { thread_main(); }) {}
  ~WorkerThread();

  // The worker may still be leaving its previous workload.
  void assign(std::shared_ptr<Workload> workload, uint32_t index);
  int32_t threadId();  // the kernel's, once the thread has started

 private:
  void thread_main();

  std::mutex lock_;
  std::condition_variable changed_;
  std::shared_ptr<Workload> next_;
  uint32_t index_ = 0;
  int32_t threadId_ = 0;
  bool stopped_ = false;
  std::thread thread_;
};

// A pool that lives for one frame takes its threads from here and gives them back.
class ThreadCache {
 public:
  static ThreadCache& get();

  std::unique_ptr<WorkerThread> take();  // a new thread when none is idle
  void giveBack(std::unique_ptr<WorkerThread> worker);

 private:
  static constexpr size_t kMostIdle = 8;

  ThreadCache() { idle_.reserve(kMostIdle); }  // so that giving back needs no memory

  std::mutex lock_;
  std::vector<std::unique_ptr<WorkerThread>> idle_;
};

}  // namespace vthreadpool
