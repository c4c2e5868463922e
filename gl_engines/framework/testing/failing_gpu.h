// A graphics processor that runs out of memory: of the calls that may need some, each fails in turn, until a round has
// fewer of them:
//
//   for (FailingGpu gpu; gpu.nextRound();) EXPECT_EQ(paint(), gpu.hasFailed() ? kOutOfMemory : kOk);
//
// For tests that link `failing_gpu`. Only calls of the test program itself fail.
#pragma once

namespace kelo::testing {

class FailingGpu {
 public:
  FailingGpu() = default;
  ~FailingGpu();
  FailingGpu(const FailingGpu&) = delete;
  FailingGpu& operator=(const FailingGpu&) = delete;

  // False after a round in which nothing failed.
  bool nextRound();
  bool hasFailed() const;

 private:
  int call_ = 0;  // the one that fails in this round
};

}  // namespace kelo::testing
