/*
 * Formats log lines and passes on those that the level lets through, which all threads share.
 */
#include "engines/face_lrot/lrot_log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

#include "phone/log_wrapper.h"

namespace kelo {
namespace {

std::atomic<int32_t> logLevel = 1;

}  // namespace

void setLrotLogLevel(int32_t level) { logLevel.store(level, std::memory_order_relaxed); }

void lrotLog(LogPriority priority, const char* format, ...) {
  // An error needs level 1 or more, as 1 <= 0 is false; one priority lower needs level 2.
  if (logLevel.load(std::memory_order_relaxed) <= kLogError - priority) return;
  char line[256];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  __v_android_log_print(priority, "LROT", "%s", line);
}

}  // namespace kelo
