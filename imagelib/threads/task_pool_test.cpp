/*
 * Runs 32 counting tasks on a pool that was asked for more threads than it may have, and checks
 * that each id comes back once.
 */
#include "imagelib/threads/task_pool.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>

#include "imagelib/threads/soc.h"

namespace kelo {
namespace {

TEST(TaskPool, reportsEachFinishedTask) {
  EXPECT_EQ(ozkTaskPoolCreate({.threads = 0}), nullptr);
  const auto pool = ozkTaskPoolCreate({.threads = 100});
  ASSERT_NE(pool, nullptr);
  EXPECT_EQ(pool->workers(), std::min(configuredCpus(), 16));
  std::atomic<int> runs = 0;
  uint32_t ids = 0;
  for (uint32_t id = 0; id < 32; ++id)
    while (!pool->submit([](void* counter) { ++*static_cast<std::atomic<int>*>(counter); }, &runs, id)) usleep(10);
  // Each id has its own bit, so 32 waits fill all 32 bits only if no id comes twice.
  for (int i = 0; i < 32; ++i) ids |= 1u << pool->waitForAny();
  EXPECT_EQ(ids, ~0u);
  EXPECT_EQ(runs, 32);
}

}  // namespace
}  // namespace kelo
