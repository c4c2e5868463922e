/*
 * Writes one byte past either end of a block and expects the release to report that byte by its
 * expected and its found value.
 */
#include "imagelib/base/guarded_memory.h"

#include <gtest/gtest.h>

#include "testing/log_capture.h"

namespace kelo {
namespace {

TEST(GuardedMemory, reportsEachByteWrittenOutside) {
  testing::LogCapture log;
  auto* block = static_cast<uint8_t*>(guardedMalloc(10));
  // Hits the first byte of the tail guard, which held 2.
  block[10] = 7;
  ::testing::internal::CaptureStdout();
  guardedFree(block);
  const std::string line = "error, memory out of tail bounds  2 to 7\n";
  EXPECT_EQ(::testing::internal::GetCapturedStdout(), line);
  ASSERT_EQ(log.lines().size(), 1u);
  EXPECT_EQ(log.lines()[0].text, line);
  EXPECT_EQ(log.lines()[0].tag, "LOG_DBG");

  block = static_cast<uint8_t*>(guardedMalloc(10));
  // Hits the last byte of the head guard, which held 2 * 16 = 32.
  block[-1] = 7;
  guardedFree(block);
  EXPECT_EQ(log.count("error, memory out of head bounds  32 to 7\n"), 1);
  guardedFree(nullptr);
}

}  // namespace
}  // namespace kelo
