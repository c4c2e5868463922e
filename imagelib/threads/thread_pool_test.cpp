/*
 * Exercises the pool through its C interface, and partly through parallelFor on top of it. The
 * tests cover item counts and thread numbers, waking and sleeping, the limit of the queue, thread
 * names and the null pool. Several would show a fault by hanging, not by a failed expectation.
 */
#include "kelo/thread_pool.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <barrier>
#include <fstream>
#include <string>
#include <vector>

#include "imagelib/threads/parallel.h"

namespace kelo {
namespace {

// The argument of the test tasks: how often each item ran, and the highest thread number that ran
// one.
struct Counts {
  std::vector<std::atomic<int>> runs;
  std::atomic<uint32_t> highestThread = 0;
  explicit Counts(int items) : runs(items) {}

  static void count(void* counts, uint32_t item, uint32_t thread) {
    auto* self = static_cast<Counts*>(counts);
    ++self->runs[item];
    uint32_t highest = self->highestThread;
    // A failed exchange reloads the highest number, so the loop ends as soon as another thread has
    // stored one that is no lower.
    while (thread > highest && !self->highestThread.compare_exchange_weak(highest, thread)) {
    }
  }
  bool eachRanOnce() const {
    return std::all_of(runs.begin(), runs.end(), [](const auto& run) { return run == 1; });
  }
};

TEST(ThreadPool, runsEveryItemOfEveryTaskOnce) {
  for (uint32_t threads : {1u, 2u, 4u, 11u}) {
    for (uint32_t flags : {0u, uint32_t{VTHREADPOOL_WITHOUT_CALLER}}) {
      vthreadpool_handle* pool = vthreadpool_create(threads, flags, "test", 0);
      Counts tasks[] = {Counts(1), Counts(2), Counts(100), Counts(37)};
      int id = 0;
      for (Counts& task : tasks) {
        const int32_t next =
            vthreadpool_enqueue_task(pool, Counts::count, &task, static_cast<uint32_t>(task.runs.size()));
        EXPECT_EQ(next, ++id);
      }
      // Tasks finish in order, so waiting for the last id covers all four.
      vthreadpool_sync_task(pool, id);
      for (const Counts& task : tasks) {
        EXPECT_TRUE(task.eachRanOnce()) << threads << " threads, flags " << flags;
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
  // With so few items a round is short, and threads are often just about to sleep when the next
  // call comes.
  for (int i = 0; i < kRounds; ++i) parallelFor(pool, 4, [&](int) { ++runs; });
  EXPECT_EQ(runs, 4 * kRounds);
  vthreadpool_destroy(pool);
}

TEST(ThreadPool, runsAsManyItemsAtOnceAsItHasThreads) {
  for (int frame = 0; frame < 200; ++frame) {  // a pool a frame, so that cached threads change pools in a hurry
    vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
    std::barrier meeting(4);
    // No item returns before four have arrived, so this ends only if four threads each hold one at
    // the same time.
    parallelFor(pool, 4, [&](int) { meeting.arrive_and_wait(); });
    vthreadpool_destroy(pool);
  }
}

TEST(ThreadPool, withoutWorkersNothingRunsBeforeTheSync) {
  vthreadpool_handle* pool = vthreadpool_create(1, 0, "test", 0);
  Counts task(3);
  // A task without items is refused and uses up no id, so the next one still gets 1.
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &task, 0), -1);
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &task, 3), 1);
  usleep(1000);
  EXPECT_EQ(task.runs[0], 0);
  vthreadpool_sync_task(pool, 1);
  EXPECT_TRUE(task.eachRanOnce());
  vthreadpool_destroy(pool);
}

TEST(ThreadPool, refusesTheSeventeenthWaitingTaskAndFinishesTheRest) {
  vthreadpool_handle* pool = vthreadpool_create(1, 0, "test", 0);
  Counts runs(1);
  // The first task becomes active at once and leaves the queue, so 16 more fit behind it.
  for (int id = 1; id <= 17; ++id) EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &runs, 1), id);
  EXPECT_EQ(vthreadpool_enqueue_task(pool, Counts::count, &runs, 1), -1);
  // Destroying the pool syncs all tasks, and as there are no workers, this thread runs the 17
  // items.
  vthreadpool_destroy(pool);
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
    // The kernel keeps 15 characters of a thread's name.
    EXPECT_EQ(name, ("Beauty_" + std::to_string(ids[i])).substr(0, 15));
  }
  EXPECT_EQ(ids[4], -1);
  vthreadpool_destroy(pool);
}

TEST(ThreadPool, nullRunsEverythingOnTheCaller) {
  EXPECT_EQ(vthreadpool_create(0, 0, "test", 0), nullptr);
  Counts task(5);
  EXPECT_EQ(vthreadpool_enqueue_task(nullptr, Counts::count, &task, 5), 0);
  EXPECT_TRUE(task.eachRanOnce());
  EXPECT_EQ(vthreadpool_get_num_threads(nullptr), 1u);
  int32_t id = 0;
  vthreadpool_get_tids(nullptr, &id, 1);
  EXPECT_EQ(id, gettid());
  vthreadpool_sync_task(nullptr, 3);
  vthreadpool_destroy(nullptr);
}

}  // namespace
}  // namespace kelo
