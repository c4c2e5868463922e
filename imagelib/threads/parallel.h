// Loops spread over threads.
#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>
#include <type_traits>

#include "imagelib/base/result.h"
#include "kelo/thread_pool.h"

namespace kelo {

// Where the items of a loop run. Inside the library every routine takes this, whoever owns the threads.
class Threads {
 public:
  Threads() = default;  // the calling thread alone
  Threads(vthreadpool_handle* pool) : pool_(pool) {}
  // Those of a task pool of the camera stack's computer-vision library; null stands for the calling thread. A task that
  // was given to the pool by itself starts no loop there: all threads might end up waiting for others.
  static Threads ofTaskPool(void* taskPool);

  int count() const;
  // Runs every item below `items` and returns when all are done. Inside of such an item it runs them in place, since
  // the threads are taken. An exception ends the loop and reaches the caller.
  void run(int items, void (*function)(void* argument, int item), void* argument) const;

 private:
  vthreadpool_handle* pool_ = nullptr;
  void* taskPool_ = nullptr;
};

// Calls body(item) for each item below `items`. A body that returns a Status makes the loop return that of the first
// item that failed, whatever the threads, and no later one begins after it.
template <class Body>
auto parallelFor(Threads threads, int items, Body&& body) {
  if constexpr (std::is_void_v<std::invoke_result_t<Body&, int>>) {
    using Function = std::remove_reference_t<Body>;
    const auto run = [](void* argument, int item) { (*static_cast<Function*>(argument))(item); };
    threads.run(items, run, const_cast<void*>(static_cast<const void*>(&body)));
  } else {
    Status failure;
    std::atomic<int> failed = items;
    std::mutex lock;
    parallelFor(threads, items, [&](int item) {
      if (item > failed) return;
      const Status status = body(item);
      if (status.ok()) return;
      const std::lock_guard guard(lock);
      if (item > failed) return;
      failed = item;
      failure = status;
    });
    return failure;
  }
}

// Splits [0, rows) into one strip for each thread, cut at multiples of `alignment`, and calls body(first, end) on each.
template <class Body>
auto parallelRows(Threads threads, int rows, int alignment, Body&& body) {
  const int groups = (rows + alignment - 1) / alignment;
  const int stripRows = std::max((groups + threads.count() - 1) / threads.count(), 1) * alignment;
  return parallelFor(threads, (rows + stripRows - 1) / stripRows, [&](int strip) {
    const int first = strip * stripRows;
    return body(first, std::min(first + stripRows, rows));
  });
}

}  // namespace kelo
