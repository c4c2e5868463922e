/*
 * Checks the heap fallback where the pool library is absent; the pool is a mere address that the
 * fallback doesn't read.
 */
#include "imagelib/base/memory_pool.h"

#include <gtest/gtest.h>

#include "kelo/image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

TEST(MemoryPool, fallsBackToTheHeapAndSaysSo) {
  testing::LogCapture log;
  int pool;
  void* memory = keloMemPoolAlloc(&pool, 100, 0, "test");
  ASSERT_NE(memory, nullptr);
  memset(memory, 1, 100);
  EXPECT_EQ(keloMemPoolFree(&pool, memory), 0);
  EXPECT_EQ(keloMemPoolCpuCacheSyncStart(&pool, nullptr), -1);
  // One line for each of the three calls, as each looks for the library's functions anew.
  EXPECT_EQ(log.count("VFaceMemPoolSymbols instance fail !!!"), 3);
}

}  // namespace
}  // namespace kelo
