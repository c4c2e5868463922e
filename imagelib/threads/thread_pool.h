#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "imagelib/threads/worker_thread.h"
#include "imagelib/threads/workload.h"

namespace vthreadpool {

// What a pool's handle points to.
class ThreadPool {
 public:
  ThreadPool(uint32_t threads, uint32_t flags, uint32_t cpuMask);
  ~ThreadPool();

  Workload& workload() { return *workload_; }
  uint32_t threads() const { return threads_; }
  void get_tids(int32_t* threadIds, uint32_t count);

 private:
  const uint32_t threads_;
  const bool withCaller_;
  const std::shared_ptr<Workload> workload_;  // shared with workers that haven't left it yet
  std::vector<std::unique_ptr<WorkerThread>> workers_;
};

}  // namespace vthreadpool
