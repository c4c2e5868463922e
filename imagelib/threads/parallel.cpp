#include "imagelib/threads/parallel.h"

#include "phone/ozk_cv.h"

namespace kelo {
namespace {

constexpr int kTasks = 4;  // that a loop is split into on a task pool, which doesn't tell its size

thread_local bool insideLoop = false;

struct Loop {
  void (*function)(void* argument, int item);
  void* argument;
  int items;
  std::atomic<int> next = 0;

  void runItem(int item) const {
    insideLoop = true;
    function(argument, item);
    insideLoop = false;
  }
  void runAll() {
    for (int item; (item = next++) < items;) runItem(item);
  }
};

void runOnPool(vthreadpool_handle* pool, Loop& loop) {
  const auto run = [](void* argument, uint32_t item, uint32_t) {
    static_cast<const Loop*>(argument)->runItem(static_cast<int>(item));
  };
  int32_t id = vthreadpool_enqueue_task(pool, run, &loop, static_cast<uint32_t>(loop.items));
  if (id < 0) {  // too many tasks are waiting
    vthreadpool_sync_task(pool, -1);
    id = vthreadpool_enqueue_task(pool, run, &loop, static_cast<uint32_t>(loop.items));
  }
  vthreadpool_sync_task(pool, id);
}

void runOnTaskPool(void* taskPool, Loop& loop) {
  const auto run = [](void* argument, void*) -> int64_t {
    static_cast<Loop*>(argument)->runAll();
    return 0;
  };
  int32_t ids[kTasks];
  for (int32_t& id : ids) id = ozkJoinTask(taskPool, run, &loop);
  for (const int32_t id : ids) ozkSynchronizeTask(taskPool, id);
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
  if (items < 1) return;
  if (insideLoop || items == 1 || (!pool_ && !taskPool_)) {
    for (int item = 0; item < items; ++item) function(argument, item);
    return;
  }
  Loop loop = {function, argument, items};
  if (taskPool_)
    runOnTaskPool(taskPool_, loop);
  else
    runOnPool(pool_, loop);
}

}  // namespace kelo
