// The threads that retouch a frame.
#pragma once

#include <algorithm>
#include <optional>

#include "imagelib/threads/parallel.h"
#include "kelo/thread_pool.h"

namespace kelo {

// Known to the phone's performance library while they live.
class FrameThreads {
 public:
  // Makes some only where the caller has none.
  explicit FrameThreads(const std::optional<Threads>& callers = {}) {
    if (callers) {
      threads_ = *callers;
      return;
    }
    threads_ = pool_ = vthreadpool_create(kThreads, 0, "KELOfb_cap", 0);
    int32_t ids[kThreads] = {};
    const uint32_t count = std::min(vthreadpool_get_num_threads(pool_), kThreads);
    vthreadpool_get_tids(pool_, ids, count);
    PerfProbeAttachThreads(ids, static_cast<int32_t>(count));
  }
  ~FrameThreads() { vthreadpool_destroy(pool_); }
  FrameThreads(const FrameThreads&) = delete;
  FrameThreads& operator=(const FrameThreads&) = delete;

  operator Threads() const { return threads_; }

 private:
  static constexpr uint32_t kThreads = 4;

  vthreadpool_handle* pool_ = nullptr;
  Threads threads_;
};

}  // namespace kelo
