/*
 * Checks that a pool library lacking one symbol is passed over: the buffer still gets memory, but
 * none from the pool, and the log says so once.
 */
#include <gmock/gmock.h>

#include "imagelib/base/cv_memory.h"
#include "standins/mempool/counting_pool.h"
#include "testing/log_capture.h"

namespace {

TEST(IncompleteMemoryPool, isNotUsed) {
  kelo::testing::LogCapture log;
  int pool;
  const kelo::CvBuffer<int> rows = kelo::cvBuffer<int>(&pool, 10, "rows");
  EXPECT_TRUE(rows);
  EXPECT_THAT(liveBlocks(&pool), ::testing::IsEmpty());
  EXPECT_EQ(log.count("Failed to load symbol  ozkLegacyMemDumpMemMgrStack"), 1);
}

}  // namespace
