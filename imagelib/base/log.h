// The log lines of the image library and the engines: one helper for each family's tag and level.
#pragma once

#include <cstdint>
#include <source_location>

#include "imagelib/base/result.h"
#include "kelo/image.h"

namespace kelo {

// Android's priorities.
enum LogPriority { kLogVerbose = 2, kLogDebug = 3, kLogInfo = 4, kLogWarning = 5, kLogError = 6 };

// From which level on a line prints.
enum LogLevel { kLogFailures = 1, kLogProgress = 3 };

// Sets g_RI30_debug_level, which other threads may be reading or setting.
void setEngineLogLevel(int32_t level);

class EngineLog {
 public:
  // Other threads may be setting the level.
  explicit constexpr EngineLog(const char* tag, int32_t& level = g_RI30_debug_level) : tag_(tag), level_(level) {}

  // All return what they log, so that a failure is logged where it leaves: `return log.failure("VImgCpy",
  // Cause::kInvalid)`. A status comes by reference, since work may also go on after a failure.
  const Status& failure(const char* function, const Status& status,
                        std::source_location at = std::source_location::current()) const;
  int64_t failure(const char* function, int64_t result,
                  std::source_location at = std::source_location::current()) const;
  // What an exported function answers: the code of its status, which is logged when it is a failure.
  int64_t answer(const char* function, const Status& status,
                 std::source_location at = std::source_location::current()) const;
  const Status& allocationFailure(int64_t size, std::source_location at = std::source_location::current()) const;

  void error(const char* format, ...) const __attribute__((format(printf, 2, 3)));
  void progress(const char* format, ...) const __attribute__((format(printf, 2, 3)));
  // For lines that take work to put together.
  bool printsProgress() const;

 private:
  const char* tag_;
  int32_t& level_;
};

// The image library's own family, which the face-beauty engines' shared routines use too.
inline constexpr EngineLog imageLog("OZKFB_Rereriredez");

}  // namespace kelo
