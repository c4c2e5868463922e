/*
 * Proves that the rounds of FailingMemory reach an allocation by operator new, one made to start a
 * thread and one of the memory pool, in that order, and that an exception which leaves the call is
 * reported as a failure.
 */
#include "testing/failing_memory.h"

#include <gmock/gmock.h>
#include <gtest/gtest-spi.h>

#include <algorithm>
#include <memory>
#include <thread>
#include <vector>

#include "imagelib/base/memory_pool.h"

namespace kelo::testing {
namespace {

bool throwsWithoutMemory(auto&& allocate) {
  try {
    allocate();
    return false;
  } catch (const std::bad_alloc&) {
    return true;
  }
}

TEST(FailingMemory, FailsEachAllocationOnce) {
  std::vector<int> failures, kept;
  for (FailingMemory memory; memory.nextRound();) {
    // The number says how far the call came; it returns at the first failure, so a later kind of
    // allocation is reached only once the earlier ones succeed.
    failures.push_back(memory.during([&] {
      if (throwsWithoutMemory([&] { kept = std::vector<int>(10); })) return 0;
      if (throwsWithoutMemory([] { std::thread([] {}).join(); })) return 1;
      void* block = poolAlloc(nullptr, 10, "test");
      if (!block) return 2;
      poolFree(nullptr, block);
      return 3;
    }));
    EXPECT_EQ(memory.hasFailed(), failures.back() != 3);
  }
  failures.erase(std::unique(failures.begin(), failures.end()), failures.end());  // a thread may take several
  EXPECT_THAT(failures, ::testing::ElementsAre(0, 1, 2, 3));
}

void callWhatThrows() {
  static std::unique_ptr<int> kept;  // else the compiler leaves it out
  for (FailingMemory memory; memory.nextRound();) memory.during([] { kept = std::make_unique<int>(7); });
}

TEST(FailingMemory, ReportsExceptions) { EXPECT_NONFATAL_FAILURE(callWhatThrows(), "an exception left the call"); }

}  // namespace
}  // namespace kelo::testing
