// Logs how a call ended and how long it took.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/exception_guard.h"
#include "imagelib/base/log.h"
#include "imagelib/base/stopwatch.h"

namespace kelo {

class CallTimer {
 public:
  // The ending gets the function, the result and the milliseconds.
  CallTimer(const EngineLog& log, const char* function, const char* ending = "\t%s End! res=%d, time=%.2fms\n")
      : log_(log), function_(function), ending_(ending) {}

  // Returns the result: `return timer.end(result)`.
  int64_t end(int64_t result) const {
    log_.progress(ending_, function_, static_cast<int>(result), stopwatch_.milliseconds());
    return result;
  }
  // For what ends the same way whatever came of it.
  void end() const { log_.progress("\t%s End! time = %.2fms\n", function_, stopwatch_.milliseconds()); }

 private:
  const EngineLog& log_;
  const char* function_;
  const char* ending_;
  Stopwatch stopwatch_;
};

// Does the work of an exported function, and logs how it ended.
template <class Work>
int64_t runExported(const EngineLog& log, const char* function, Work&& work,
                    std::source_location at = std::source_location::current()) {
  const CallTimer timer(log, function);
  return timer.end(log.answer(function, guarded(work), at));
}

}  // namespace kelo
