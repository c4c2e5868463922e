/*
 * Runs loops on the calling thread, on a pool and on a task pool, and counts with atomics what the
 * items did. The tests hold parallelFor and parallelRows to their promises: each item once, the
 * status of the lowest failing item, exceptions only after running items have ended, and aligned
 * strips.
 */
#include "imagelib/threads/parallel.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <stdexcept>
#include <vector>

#include "phone/ozk_cv.h"
#include "testing/failing_threads.h"

namespace kelo {
namespace {

TEST(Threads, loopsInsideOfLoopsRunInPlace) {
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  vthreadpool_handle* const pool = vthreadpool_create(4, 0, "test", 0);
  for (const Threads& threads : {Threads(), Threads(pool), Threads::ofTaskPool(tasks)}) {
    std::vector<std::atomic<int>> runs(100);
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
  // Items 0, 1 and 2 begin; the default Threads goes in order, and no body starts after the
  // failure at 2.
  EXPECT_EQ(begun, 3);
}

TEST(Threads, theFirstFailingItemDecidesTheResult) {
  vthreadpool_handle* const pool = vthreadpool_create(4, 0, "test", 0);
  for (int round = 0; round < 200; ++round) {
    std::atomic<int> begun = 0;
    EXPECT_EQ(parallelFor(pool, 1000,
                          [&](int item) -> Status {
                            ++begun;
                            // While item 5 sleeps, items from 6 on can store kInvalid first. Item
                            // 5 is below the failed index, so it still replaces their status.
                            if (item == 5) usleep(10);  // others fail before it
                            return item < 5 ? Cause::kNone : item == 5 ? Cause::kNoMemory : Cause::kInvalid;
                          }),
              Status(Cause::kNoMemory));
    // Once a failure is stored, later items return before the body, so few of the 1000 are
    // counted.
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
    const auto fail = [&](int) {
      ++running;
      usleep(10);
      --running;
      throw std::runtime_error("no");
    };
    EXPECT_THROW(parallelFor(threads, 100, fail), std::runtime_error);
    // An item still at work when the exception arrives would leave this above 0.
    EXPECT_EQ(running, 0);
    EXPECT_EQ(threads.count(), count) << "the next loop has all threads again";
  }
  vthreadpool_destroy(pool);
  ozkMultithreadUninit(tasks);
}

TEST(Threads, theCallerDoesWhatATaskPoolCanNotTake) {
  void* const tasks = ozkMultithreadInit(nullptr, 2);
  // With 0 tasks taken the caller does all 100 items; with 2 it shares them.
  for (const int taken : {0, 2}) {
    std::vector<std::atomic<int>> runs(100);
    testing::tasksTaken = taken;
    parallelFor(Threads::ofTaskPool(tasks), 100, [&](int item) {
      usleep(10);
      ++runs[item];
    });
    testing::tasksTaken = INT32_MAX;
    EXPECT_TRUE(std::ranges::all_of(runs, [](const auto& run) { return run == 1; })) << taken << " tasks";
  }
  ozkMultithreadUninit(tasks);
}

TEST(Parallel, rowsAreCoveredOnceInAlignedStrips) {
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "test", 0);
  // With four threads, 101 rows are 51 pairs, at most 13 to a strip, so strips begin at 0, 26, 52
  // and 78 and the last ends at 101. No rows give no strip.
  for (int rows : {0, 1, 2, 7, 100, 101}) {
    std::vector<std::atomic<int>> seen(rows);
    parallelRows(pool, rows, 2, [&](int first, int end) {
      EXPECT_EQ(first % 2, 0);
      for (int y = first; y < end; ++y) ++seen[y];
    });
    for (const auto& times : seen) EXPECT_EQ(times, 1) << rows;
  }
  vthreadpool_destroy(pool);
}

}  // namespace
}  // namespace kelo
