/*
 * Pins a thread to CPU 0 and reads the mask back. The thread is the test's own, so the test
 * runner's keeps its CPUs.
 */
#include "imagelib/threads/affinity.h"

#include <gtest/gtest.h>

#include <thread>

#include "kelo/thread_pool.h"

namespace kelo {
namespace {

TEST(Affinity, pinsTheCallingThread) {
  std::thread([] {
    const uint32_t before = ownCpuMask();
    const uint8_t first[8] = {1};
    // The array has 8 bytes, so 65 must be refused before any are read.
    EXPECT_EQ(setThreadAffinity(first, 65), kAffinityTooLong);
    EXPECT_EQ(setThreadAffinity(nullptr, 8), 0);
    EXPECT_EQ(setThreadAffinity(first, 0), 0);
    EXPECT_EQ(ownCpuMask(), before);
    if (!(before & 1)) return;  // not ours to use
    EXPECT_EQ(setThreadAffinity(first, 8), 0);
    EXPECT_EQ(ownCpuMask(), 1u);
    EXPECT_EQ(vthreadpool_get_num_cpus(), 1u);
  }).join();
}

}  // namespace
}  // namespace kelo
