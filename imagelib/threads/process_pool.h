// The one pool that belongs to the process rather than to a frame or an engine.
#pragma once

#include <cstdint>
#include <mutex>

#include "kelo/thread_pool.h"

namespace kelo {

class KeloThreadPool {
 public:
  static KeloThreadPool& instance();
  ~KeloThreadPool();

  // Replaces the pool; 0 threads means one for each CPU that is online, and 8 are the most. Any thread may call it.
  void recreate(uint32_t threads);
  uint32_t threads();

 private:
  std::mutex lock_;
  vthreadpool_handle* pool_ = nullptr;
};

}  // namespace kelo
