// Makes each allocation of a call fail in turn, the first one in the first round, the second in the second, until a
// round needs fewer:
//
//   for (FailingMemory memory; memory.nextRound();) {
//     const int64_t result = memory.during([&] { return VBlkDilate(nullptr, mask.get(), mask.get(), 3); });
//     EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
//   }
//
// For tests that link `failing_memory`. It counts operator new and malloc on all threads, in code that is part of the
// test program and in the library of C++ that it calls: what a phone's libraries do without memory isn't ours to mend.
// Log lines are dropped meanwhile.
#pragma once

#include <gtest/gtest.h>

#include <exception>
#include <optional>
#include <type_traits>

namespace kelo::testing {

class FailingMemory {
 public:
  // With a larger step only every so many allocations get their round, for calls that make thousands.
  explicit FailingMemory(int step = 1);
  ~FailingMemory();
  FailingMemory(const FailingMemory&) = delete;
  FailingMemory& operator=(const FailingMemory&) = delete;

  // False after a round in which nothing failed.
  bool nextRound();

  // Calls the operation, which is to return whatever happens: an exception is a failure of the test.
  template <class Operation>
  auto during(Operation&& operation) -> std::invoke_result_t<Operation> {
    const Armed armed(allocation_);
    try {
      return operation();
    } catch (const std::exception& exception) {
      armed.disarm();
      ADD_FAILURE() << "an exception left the call: " << exception.what();
    }
    return std::invoke_result_t<Operation>();
  }

  // Whether an allocation of this round has failed.
  bool hasFailed() const;

 private:
  struct Armed {
    explicit Armed(int allocation);
    ~Armed() { disarm(); }
    void disarm() const;
  };

  const int step_;
  int allocation_;                               // the one that fails in this round
  std::optional<::testing::ScopedTrace> trace_;  // names the allocation where an expectation isn't met
};

}  // namespace kelo::testing
