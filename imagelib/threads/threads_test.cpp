/*
 * Tests the threading code from the pool up to the loops built on it. The loops run in place, on a
 * vthreadpool and on a task pool, and are checked for nesting, failures and exceptions. Further
 * tests replace the process-wide pool and set the log level from several threads at once, and
 * collect ids from an ozkTaskPool. Handles are made and destroyed within each test, but worker
 * threads live on in a cache and pass from one test to the next.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <barrier>
#include <fstream>
#include <stdexcept>
#include <thread>
#include <vector>

#include "imagelib/base/log.h"
#include "imagelib/threads/affinity.h"
#include "imagelib/threads/background.h"
#include "imagelib/threads/parallel.h"
#include "imagelib/threads/process_pool.h"
#include "imagelib/threads/soc.h"
#include "imagelib/threads/task_pool.h"
#include "kelo/image.h"
#include "kelo/thread_pool.h"
#include "phone/ozk_cv.h"

namespace kelo {
namespace {

// Passed as the argument of a task; the items update it from several threads at once, hence the
// atomics.
struct Counts {
  std::vector<std::atomic<int>> runs;
  std::atomic<uint32_t> highestThread = 0;
  explicit Counts(int items) : runs(items) {}

  static void count(void* counts, uint32_t item, uint32_t thread) {
    auto* self = static_cast<Counts*>(counts);
    ++self->runs[item];
    uint32_t highest = self->highestThread;
    // Raises the maximum without a lock: if another thread changed it meanwhile, the new value is
    // loaded and compared again.
    while (thread > highest && !self->highestThread.compare_exchange_weak(highest, thread)) {
    }
  }
  bool eachRanOnce() const {
    return std::all_of(runs.begin(), runs.end(), [](const auto& run) { return run == 1; });
  }
};

TEST(ThreadPool, runsEveryItemOfEveryTaskOnce) {
  // One thread with the caller means no workers at all, and 11 need more workers than the cache
  // keeps idle, so some are ended and started anew.
  for (uint32_t threads : {1u, 2u, 4u, 11u}) {
    for (uint32_t flags : {0u, uint32_t{VTHREADPOOL_WITHOUT_CALLER}}) {
      vthreadpool_handle* pool = vthreadpool_create(threads, flags, "test", 0);
      Counts tasks[] = {Counts(1), Counts(2), Counts(100), Counts(37)};
      int id = 0;
      for (Counts& task : tasks) {
        const int32_t next =
            vthreadpool_enqueue_task(pool, Counts::count, &task, static_cast<uint32_t>(task.runs.size()));
        // A new pool numbers its tasks from 1.
        EXPECT_EQ(next, ++id);
      }
      vthreadpool_sync_task(pool, id);
      for (const Counts& task : tasks) {
        EXPECT_TRUE(task.eachRanOnce()) << threads << " threads, flags " << flags;
        // Thread numbers start at 0, so with 4 threads the highest allowed is 3.
        EXPECT_LT(task.highestThread, threads);
      }
      vthreadpool_destroy(pool);
    }
  }
}

TEST(ThreadPool, losesNoWakeUpInManyShortRounds) {
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  constexpr int kRounds = 100000;
  std::atomic<int> runs = 0;
  // A wake-up that got lost would leave a thread asleep and could hang the test, while a task run
  // twice would spoil the sum.
  for (int i = 0; i < kRounds; ++i) parallelFor(pool, 4, [&](int) { ++runs; });
  EXPECT_EQ(runs, 4 * kRounds);
  vthreadpool_destroy(pool);
}

TEST(Threads, loopsInsideOfLoopsRunInPlace) {
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  vthreadpool_handle* const pool = vthreadpool_create(4, 0, "test", 0);
  for (const Threads& threads : {Threads(), Threads(pool), Threads::ofTaskPool(tasks)}) {
    std::vector<std::atomic<int>> runs(100);
    // Row 3 and x 7 count in cell 37, so each cell belongs to one pair. The inner loop is given
    // the same threads while the outer one is using them.
    parallelFor(threads, 10, [&](int row) { parallelFor(threads, 10, [&](int x) { ++runs[10 * row + x]; }); });
    EXPECT_TRUE(std::ranges::all_of(runs, [](const auto& run) { return run == 1; }));
  }
  vthreadpool_destroy(pool);
  ozkMultithreadUninit(tasks);
}

TEST(Threads, aFailureEndsTheLoopAndIsReturned) {
  int begun = 0;
  EXPECT_EQ(parallelFor({}, 10,
                        [&](int item) -> Status {
                          ++begun;
                          return item == 2 ? Cause::kNoMemory : Cause::kNone;
                        }),
            Status(Cause::kNoMemory));
  // Without threads the items run in order: 0 and 1 succeed, 2 fails, and the other seven never
  // begin.
  EXPECT_EQ(begun, 3);
}

// Items from 6 on fail with another cause than item 5, and may do so earlier. The result must
// still be that of the lowest failing item, as if the loop had run in order.
TEST(Threads, theFirstFailingItemDecidesTheResult) {
  vthreadpool_handle* const pool = vthreadpool_create(4, 0, "test", 0);
  for (int round = 0; round < 200; ++round) {
    std::atomic<int> begun = 0;
    EXPECT_EQ(parallelFor(pool, 1000,
                          [&](int item) -> Status {
                            ++begun;
                            if (item == 5) usleep(10);  // others fail before it
                            return item < 5 ? Cause::kNone : item == 5 ? Cause::kNoMemory : Cause::kInvalid;
                          }),
              Status(Cause::kNoMemory));
    // Of 1000 items only a few may begin, which shows that a failure keeps the rest from being
    // handed out.
    EXPECT_LT(begun, 20);
  }
  vthreadpool_destroy(pool);
}

TEST(Threads, exceptionsReachTheCallerWhenAllItemsAreDone) {
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  vthreadpool_handle* const pool = vthreadpool_create(4, 0, "test", 0);
  for (const Threads& threads : {Threads(), Threads(pool), Threads::ofTaskPool(tasks)}) {
    const int count = threads.count();
    std::atomic<int> running = 0;
    // Every item is inside for a moment before it throws, so that others are likely to be running
    // when the first exception is caught.
    const auto fail = [&](int) {
      ++running;
      usleep(10);
      --running;
      throw std::runtime_error("no");
    };
    EXPECT_THROW(parallelFor(threads, 100, fail), std::runtime_error);
    // Not 0 if the exception came out while an item was still running, which could then use the
    // caller's dead variables.
    EXPECT_EQ(running, 0);
    EXPECT_EQ(threads.count(), count) << "the next loop has all threads again";
  }
  vthreadpool_destroy(pool);
  ozkMultithreadUninit(tasks);
}

TEST(ThreadPool, runsAsManyItemsAtOnceAsItHasThreads) {
  for (int frame = 0; frame < 200; ++frame) {  // a pool a frame, so that cached threads change pools in a hurry
    vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
    // Each item holds its thread until all four have met, so one thread can't run two of them.
    std::barrier meeting(4);
    parallelFor(pool, 4, [&](int) { meeting.arrive_and_wait(); });
    vthreadpool_destroy(pool);
  }
}

TEST(ThreadPool, withoutWorkersNothingRunsBeforeTheSync) {
  vthreadpool_handle* pool = vthreadpool_create(1, 0, "test", 0);
  Counts task(3);
  // The refusal leaves the numbering alone, as the id of 1 on the next line shows.
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &task, 0), -1);
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &task, 3), 1);
  usleep(1000);
  // The task is queued and even active, but only the sync lends it a thread.
  EXPECT_EQ(task.runs[0], 0);
  vthreadpool_sync_task(pool, 1);
  EXPECT_TRUE(task.eachRanOnce());
  vthreadpool_destroy(pool);
}

TEST(ThreadPool, refusesTheSeventeenthWaitingTaskAndFinishesTheRest) {
  vthreadpool_handle* pool = vthreadpool_create(1, 0, "test", 0);
  Counts runs(1);
  // One active task and 16 waiting ones make 17.
  for (int id = 1; id <= 17; ++id) EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &runs, 1), id);
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &runs, 1), -1);
  vthreadpool_destroy(pool);
  // The pool was destroyed without a sync, yet no accepted task was dropped.
  EXPECT_EQ(runs.runs[0], 17);
}

TEST(ThreadPool, namesItsThreads) {
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  int32_t ids[5] = {-1, -1, -1, -1, -1};
  vthreadpool_get_tids(pool, ids, 5);
  EXPECT_EQ(ids[0], gettid());
  for (int i = 1; i < 4; ++i) {
    std::string name;
    std::getline(std::ifstream("/proc/self/task/" + std::to_string(ids[i]) + "/comm"), name);
    // The name holds the kernel's thread id, cut to the 15 characters that Linux allows.
    EXPECT_EQ(name, ("Beauty_" + std::to_string(ids[i])).substr(0, 15));
  }
  EXPECT_EQ(ids[4], -1);
  vthreadpool_destroy(pool);
}

TEST(ThreadPool, nullRunsEverythingOnTheCaller) {
  EXPECT_EQ(vthreadpool_create(0, 0, "test", 0), nullptr);
  Counts task(5);
  // The work is done on return, and the id 0 is one that a new pool doesn't start with.
  EXPECT_EQ(vthreadpool_enqueue_task(nullptr, Counts::count, &task, 5), 0);
  EXPECT_TRUE(task.eachRanOnce());
  EXPECT_EQ(vthreadpool_get_num_threads(nullptr), 1u);
  int32_t id = 0;
  vthreadpool_get_tids(nullptr, &id, 1);
  EXPECT_EQ(id, gettid());
  vthreadpool_sync_task(nullptr, 3);
  vthreadpool_destroy(nullptr);
}

TEST(Parallel, rowsAreCoveredOnceInAlignedStrips) {
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  // No rows, fewer rows than threads, and odd counts, whose last strip can't have an even length.
  for (int rows : {0, 1, 2, 7, 100, 101}) {
    std::vector<std::atomic<int>> seen(rows);
    parallelRows(pool, rows, 2, [&](int first, int end) {
      // Strips start on even rows; only the end of the last one may be odd.
      EXPECT_EQ(first % 2, 0);
      for (int y = first; y < end; ++y) ++seen[y];
    });
    for (const auto& times : seen) EXPECT_EQ(times, 1) << rows;
  }
  vthreadpool_destroy(pool);
}

TEST(ProcessPool, isReplacedFromAnyThread) {
  std::vector<std::thread> callers;
  for (int i = 0; i < 4; ++i)
    callers.emplace_back([] {
      // All four callers ask for the same size, so the result is known whichever of them comes
      // last.
      for (int round = 0; round < 50; ++round) KeloThreadPool::instance().recreate(2);
    });
  for (std::thread& caller : callers) caller.join();
  EXPECT_EQ(KeloThreadPool::instance().threads(), 2u);
  KeloThreadPool::instance().recreate(100);
  // A request for 100 threads is cut to 8.
  EXPECT_EQ(KeloThreadPool::instance().threads(), 8u);
}

TEST(Log, levelIsSetOnAnyThread) {
  // The level is global, so it is put back at the end for the tests that follow.
  const int32_t before = g_RI30_debug_level;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      setEngineLogLevel(0);
      imageLog.error("never printed");
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(g_RI30_debug_level, 0);
  setEngineLogLevel(before);
}

TEST(TaskPool, reportsEachFinishedTask) {
  EXPECT_EQ(ozkTaskPoolCreate({.threads = 0}), nullptr);
  const auto pool = ozkTaskPoolCreate({.threads = 100});
  ASSERT_NE(pool, nullptr);
  EXPECT_EQ(pool->workers(), std::min(configuredCpus(), 16));
  std::atomic<int> runs = 0;
  uint32_t ids = 0;
  // A full queue refuses the task, so it is offered again after a short sleep. With 32 tasks in
  // all, the ids fit in the pool even before the first is collected.
  for (uint32_t id = 0; id < 32; ++id)
    while (!pool->submit([](void* counter) { ++*static_cast<std::atomic<int>*>(counter); }, &runs, id)) usleep(10);
  for (int i = 0; i < 32; ++i) ids |= 1u << pool->waitForAny();
  EXPECT_EQ(ids, ~0u);
  EXPECT_EQ(runs, 32);
}

}  // namespace
}  // namespace kelo
