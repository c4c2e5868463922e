/*
 * Spreads the items of a loop over a vthreadpool or a task pool and waits for them. Threads::run
 * keeps a Loop on its stack, hands it to one of the two, and lets finish rethrow a stored
 * exception only after the wait. While a thread works on an item its insideLoop is set, and a loop
 * started there runs in place instead of waiting for threads that may be waiting too.
 */
#include "imagelib/threads/parallel.h"

#include <array>
#include <exception>

#include "imagelib/threads/join_task.h"

namespace kelo {
namespace {

constexpr int kTasks = 4;  // that a loop is split into on a task pool, which doesn't tell its size

thread_local bool insideLoop = false;

class Loop {
 public:
  Loop(int items, void (*function)(void* argument, int item), void* argument)
      : items_(items), function_(function), argument_(argument) {}

  int items() const { return items_; }

  void runItem(int item) {
    if (thrown_) return;
    insideLoop = true;
    try {
      function_(argument_, item);
    } catch (...) {
      // The exchange lets one thread alone write exception_; finish reads it after the pool has
      // been waited for.
      if (!thrown_.exchange(true)) exception_ = std::current_exception();
    }
    // Plain false is enough, since nested loops don't get here: run does them in place.
    insideLoop = false;
  }

  // Takes items that nobody has begun until there are none.
  void runRest() {
    // Each taker counts next_ past the end once, so it may finish above items_.
    for (int item; (item = next_++) < items_;) runItem(item);
  }

  // Once every item is done.
  void finish() const {
    if (exception_) std::rethrow_exception(exception_);
  }

 private:
  const int items_;
  void (*const function_)(void* argument, int item);
  void* const argument_;
  std::atomic<int> next_ = 0;
  std::atomic<bool> thrown_ = false;
  std::exception_ptr exception_;
};

void runOnPool(vthreadpool_handle* pool, Loop& loop) {
  const auto run = [](void* argument, uint32_t item, uint32_t) {
    static_cast<Loop*>(argument)->runItem(static_cast<int>(item));
  };
  int32_t id = vthreadpool_enqueue_task(pool, run, &loop, static_cast<uint32_t>(loop.items()));
  if (id < 0) {  // too many tasks are waiting
    vthreadpool_sync_task(pool, -1);
    id = vthreadpool_enqueue_task(pool, run, &loop, static_cast<uint32_t>(loop.items()));
  }
  vthreadpool_sync_task(pool, id);
}

void runOnTaskPool(void* taskPool, Loop& loop) {
  const auto run = [](void* argument, void*) -> int64_t {
    static_cast<Loop*>(argument)->runRest();
    return 0;
  };
  std::array<int64_t, kTasks> ids;
  const int tasks = std::min(loop.items(), kTasks);
  int taken = 0;
  while (taken < tasks && joinTask(taskPool, run, &loop, ids[taken]).ok()) ++taken;
  loop.runRest();  // all of it, where the pool took nothing
  // Even a task that comes too late for any item still reads the loop on this caller's stack, so
  // every accepted one is waited for.
  for (int i = 0; i < taken; ++i) ozkSynchronizeTask(taskPool, static_cast<int32_t>(ids[i]));
}

}  // namespace

Threads Threads::ofTaskPool(void* taskPool) {
  Threads threads;
  threads.taskPool_ = taskPool;
  return threads;
}

int Threads::count() const {
  if (insideLoop) return 1;
  return taskPool_ ? kTasks : static_cast<int>(vthreadpool_get_num_threads(pool_));
}

void Threads::run(int items, void (*function)(void* argument, int item), void* argument) const {
  if (items <= 1 || count() == 1) {
    for (int item = 0; item < items; ++item) function(argument, item);
    return;
  }
  Loop loop(items, function, argument);
  if (taskPool_)
    runOnTaskPool(taskPool_, loop);
  else
    runOnPool(pool_, loop);
  loop.finish();
}

}  // namespace kelo
