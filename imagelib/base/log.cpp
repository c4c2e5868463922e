/*
 * Formats log lines on the stack and hands them to Android's log when the level, read anew for
 * each line, reaches the line's threshold. The failure helpers go through error() and return a
 * value, so that a caller can log and return in one statement.
 */
#include "imagelib/base/log.h"

#include <cstdarg>
#include <cstdio>

#include "imagelib/base/saturate.h"
#include "imagelib/base/shared_word.h"
#include "kelo/image.h"
#include "phone/log_wrapper.h"

// At 1 failures print but progress, which needs 3, does not; 0 silences both.
int32_t g_RI30_debug_level = 1;

namespace kelo {
namespace {

bool reaches(const int32_t& level, LogLevel from) { return loadShared(level) >= from; }

void print(int32_t& level, LogLevel from, LogPriority priority, const char* tag, const char* format,
           va_list arguments) {
  if (!reaches(level, from)) return;
  // Longer lines are cut to 1023 characters and the closing zero.
  char line[1024];
  vsnprintf(line, sizeof line, format, arguments);
  // The line goes in as an argument, since a percent sign in it would otherwise be read as a
  // format.
  __v_android_log_print(priority, tag, "%s", line);
}

}  // namespace

void setEngineLogLevel(int32_t level) { storeShared(g_RI30_debug_level, level); }

void EngineLog::error(const char* format, ...) const {
  va_list arguments;
  va_start(arguments, format);
  print(level_, kLogFailures, kLogError, tag_, format, arguments);
  va_end(arguments);
}

void EngineLog::progress(const char* format, ...) const {
  va_list arguments;
  va_start(arguments, format);
  print(level_, kLogProgress, kLogInfo, tag_, format, arguments);
  va_end(arguments);
}

bool EngineLog::printsProgress() const { return reaches(level_, kLogProgress); }

int64_t EngineLog::failure(const char* function, int64_t result, std::source_location at) const {
  error("Error! %s, Line = %d, res = %ld\n", function, static_cast<int>(at.line()), static_cast<long>(result));
  return result;
}

const Status& EngineLog::failure(const char* function, const Status& status, std::source_location at) const {
  // Passing `at` on keeps the caller's line; the default would name this one.
  failure(function, resultOf(status), at);
  return status;
}

int64_t EngineLog::answer(const char* function, const Status& status, std::source_location at) const {
  return resultOf(status.ok() ? status : failure(function, status, at));
}

const Status& EngineLog::allocationFailure(int64_t size, std::source_location at) const {
  // Static because the caller gets a reference to it.
  static constexpr Status kStatus = Cause::kNoMemory;
  error("Error! Alloc %d mem failed! Line = %d, res = %ld\n", saturate<int>(size), static_cast<int>(at.line()),
        static_cast<long>(resultOf(kStatus)));
  return kStatus;
}

}  // namespace kelo
