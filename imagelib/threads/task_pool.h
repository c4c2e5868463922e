// The computer-vision base's pool: named workers, pinned and prioritised, that take tasks from one queue and report the
// ids of those they have finished. Only tests call it today.
#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "kelo/api.h"

struct ozkTaskPoolOptions {
  int threads = 1;   // no more than the device has CPUs, and at most 16
  int priority = 0;  // the workers' nice value; 0 leaves it alone
  std::string name = "ozkBaseDefault";
  std::vector<uint8_t> cpus;  // a byte for each CPU, not 0 where the workers may run; empty: anywhere
};

class ozkTaskPool {
 public:
  using Function = void(void* argument);

  explicit ozkTaskPool(const ozkTaskPoolOptions& options);
  // Tasks that nobody has started are dropped; running ones finish.
  ~ozkTaskPool();

  int workers() const { return static_cast<int>(threads_.size()); }
  bool submit(Function* function, void* argument, uint32_t id);  // false: 32 tasks are waiting
  uint32_t waitForAny();                                         // the id of the task that finished first

 private:
  struct Task {
    Function* function;
    void* argument;
    uint32_t id;
  };

  template <class T>
  struct Ring {
    static constexpr uint32_t kCapacity = 32;
    bool put(const T& value) {
      if (count == kCapacity) return false;
      entries[(first + count++) % kCapacity] = value;
      return true;
    }
    T take() {
      --count;
      return entries[std::exchange(first, (first + 1) % kCapacity)];
    }
    std::array<T, kCapacity> entries;
    uint32_t first = 0, count = 0;
  };

  void work(const ozkTaskPoolOptions& options);
  void stop();

  std::mutex taskLock_, resultLock_;
  std::condition_variable taskReady_, resultReady_;
  Ring<Task> tasks_;
  Ring<uint32_t> results_;
  bool stopped_ = false;
  std::vector<std::thread> threads_;
};

// Null when the threads can't be started.
std::unique_ptr<ozkTaskPool> ozkTaskPoolCreate(const ozkTaskPoolOptions& options);
std::unique_ptr<ozkTaskPool> ozkTaskPoolCreateBigCores(int threads);
