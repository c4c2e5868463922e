/*
 * Replaces the process's pool from four threads at once, 200 times in all, then checks the size
 * that is left.
 */
#include "imagelib/threads/process_pool.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace kelo {
namespace {

TEST(ProcessPool, isReplacedFromAnyThread) {
  std::vector<std::thread> callers;
  for (int i = 0; i < 4; ++i)
    callers.emplace_back([] {
      for (int round = 0; round < 50; ++round) KeloThreadPool::instance().recreate(2);
    });
  for (std::thread& caller : callers) caller.join();
  EXPECT_EQ(KeloThreadPool::instance().threads(), 2u);
  // More than 8 are asked for, so the limit decides.
  KeloThreadPool::instance().recreate(100);
  EXPECT_EQ(KeloThreadPool::instance().threads(), 8u);
}

}  // namespace
}  // namespace kelo
