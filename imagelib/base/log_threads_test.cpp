/*
 * Lets four threads set and read the shared log level at once, then restores the old level.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "imagelib/base/log.h"

namespace kelo {
namespace {

TEST(Log, levelIsSetOnAnyThread) {
  const int32_t before = g_RI30_debug_level;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      setEngineLogLevel(0);
      imageLog.error("never printed");
    });
  // The plain read below has to wait for these joins.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(g_RI30_debug_level, 0);
  setEngineLogLevel(before);
}

}  // namespace
}  // namespace kelo
