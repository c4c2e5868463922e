/*
 * Runs tasks on a fixed number of threads behind plain functions that pass the pool around as a
 * void pointer. A task gets an id and joins a queue; a worker takes it from there, or the thread
 * that waits for it does. One mutex guards the queue, the set of unfinished ids and the end flag,
 * and it is released while a task runs. The handle is gone after ozkMultithreadUninit, which first
 * runs what is still queued.
 */
#include <algorithm>
#include <condition_variable>
#include <deque>
#include <exception>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

#include "phone/ozk_cv.h"

namespace {

class TaskPool {
 public:
  explicit TaskPool(int threads) {
    for (int i = 0; i < threads; ++i) workers_.emplace_back([this] { work(); });
  }
  ~TaskPool() {
    {
      const std::lock_guard guard(lock_);
      ends_ = true;
    }
    added_.notify_all();
    for (std::thread& worker : workers_) worker.join();
  }

  int32_t add(ozkTaskFunction* function, void* argument) {
    std::lock_guard guard(lock_);
    // Ids start at 0 and go back to 0 after INT32_MAX, so they don't turn negative.
    lastId_ = lastId_ < INT32_MAX ? lastId_ + 1 : 0;
    unfinished_.insert(lastId_);  // first: whoever gets no id for lack of memory may not be called later
    waiting_.push_back({lastId_, function, argument});
    added_.notify_one();
    return lastId_;
  }

  // A task that no worker has begun runs here: the caller has nothing else to do.
  void waitFor(int32_t task) {
    std::unique_lock guard(lock_);
    const auto place = std::ranges::find(waiting_, task, &Task::id);
    if (place != waiting_.end()) run(place, guard);
    // An id that has finished already, or that was not given out, is not in the set, so this
    // returns at once.
    finished_.wait(guard, [&] { return !unfinished_.contains(task); });
  }

 private:
  struct Task {
    int32_t id;
    ozkTaskFunction* function;
    void* argument;
  };

  void work() {
    std::unique_lock guard(lock_);
    while (true) {
      added_.wait(guard, [this] { return ends_ || !waiting_.empty(); });
      // The queue is checked rather than ends_, so tasks that still wait at the end are run before
      // the workers leave.
      if (waiting_.empty()) return;
      run(waiting_.begin(), guard);
    }
  }

  void run(std::deque<Task>::iterator place, std::unique_lock<std::mutex>& guard) {
    const Task task = *place;
    // Taken out before the lock is released, or another thread could run the same task again.
    waiting_.erase(place);
    guard.unlock();
    task.function(task.argument, nullptr);
    guard.lock();
    unfinished_.erase(task.id);
    // Several threads may wait for different ids, and waking just one could miss the right one.
    finished_.notify_all();
  }

  std::mutex lock_;
  std::condition_variable added_, finished_;
  std::deque<Task> waiting_;
  std::set<int32_t> unfinished_;
  int32_t lastId_ = -1;
  bool ends_ = false;
  std::vector<std::thread> workers_;
};

}  // namespace

void* ozkMultithreadInit(void*, int32_t threads) {
  if (threads < 1) return nullptr;
  try {
    return new TaskPool(threads);
  } catch (const std::exception&) {
    return nullptr;
  }
}

int32_t ozkJoinTask(void* handle, ozkTaskFunction* function, void* argument) {
  return static_cast<TaskPool*>(handle)->add(function, argument);
}

int32_t ozkSynchronizeTask(void* handle, int32_t task) {
  static_cast<TaskPool*>(handle)->waitFor(task);
  return 0;
}

int32_t ozkMultithreadUninit(void* handle) {
  delete static_cast<TaskPool*>(handle);
  return 0;
}
