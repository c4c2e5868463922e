// Algorithm objects for tests of the dispatcher, in place of the library's own: they log their calls, and fail or
// throw where they are told to.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "fenx/base/fenx_context.h"

namespace kelo::testing {

struct FakeAlgos {
  std::vector<std::string> calls;         // "fenx_gtr.init" and so on
  std::map<std::string, Status> results;  // of calls that don't succeed
  std::string throws;                     // the call that throws
  std::function<void(const KeloFenxProcParam&, const FenxContext&)> onProcess;
  std::atomic<int> aborts = 0;

  Status call(const std::string& name);
};

// Belongs to the test that runs.
extern FakeAlgos* fakeAlgos;

}  // namespace kelo::testing
