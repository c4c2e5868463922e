/*
 * Checks through the public functions that the pool runs the tasks it was given, both when they
 * are synchronized in rounds and when the pool is ended with tasks still queued.
 */
#include <gtest/gtest.h>

#include <atomic>

#include "phone/ozk_cv.h"

namespace {

struct Sum {
  int64_t value = 0;
  int64_t added = 0;
};

int64_t add(void* argument, void*) {
  auto* sum = static_cast<Sum*>(argument);
  // No atomic is needed: a sum belongs to one task per round, and the next round begins after that
  // task was waited for.
  return sum->value += sum->added;
}

TEST(OzkTasks, nothingIsLostOverManyShortRounds) {
  constexpr int kRounds = 100'000;
  void* pool = ozkMultithreadInit(nullptr, 4);
  ASSERT_NE(pool, nullptr);
  Sum sums[4];
  for (int round = 0; round < kRounds; ++round) {
    int32_t tasks[4];
    for (int i = 0; i < 4; ++i) {
      sums[i].added = round + i;
      tasks[i] = ozkJoinTask(pool, add, &sums[i]);
    }
    for (int32_t task : tasks) ozkSynchronizeTask(pool, task);
  }
  ozkMultithreadUninit(pool);
  // The sum of round + i over the rounds: for i = 1 that is 4999950000 + 100000 = 5000050000, too
  // much for 32 bits.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(sums[i].value, int64_t{kRounds} * (kRounds - 1) / 2 + int64_t{kRounds} * i);
}

TEST(OzkTasks, queuedTasksRunBeforeThePoolEnds) {
  std::atomic<int> calls = 0;
  void* pool = ozkMultithreadInit(nullptr, 2);
  const auto count = [](void* argument, void*) -> int64_t { return ++*static_cast<std::atomic<int>*>(argument); };
  for (int i = 0; i < 1000; ++i) ozkJoinTask(pool, count, &calls);
  ozkMultithreadUninit(pool);
  EXPECT_EQ(calls, 1000);
  EXPECT_EQ(ozkMultithreadInit(nullptr, 0), nullptr);
}

}  // namespace
