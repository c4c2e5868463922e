/*
 * Repeats four depth types in rounds of failing memory: an error is accepted only if memory did
 * fail, and no library handle may survive a round, whatever its outcome.
 */
#include "fenx/bokeh/testing/depth.h"
#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"

namespace kelo {
namespace {

TEST_F(DepthTest, runsOutOfMemoryAtAnyMoment) {
  takePair();
  for (const int32_t type : {kDepthStereo, kDepthAIStereo, kDepthSingle, kDepthMono}) {
    SCOPED_TRACE(type);
    for (testing::FailingMemory memory; memory.nextRound();) {
      const Status status = memory.during([&] { return guarded([&] { return run(type); }); });
      EXPECT_TRUE(status.ok() || memory.hasFailed());
      EXPECT_EQ(standins::livingHandles(), 0);
    }
  }
}

}  // namespace
}  // namespace kelo
