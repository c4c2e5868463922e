/*
 * Wraps system services for logging, time and integer properties. setLogLevel reads through
 * getIntProperty, so a property that holds a number wins over the level passed in.
 */
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "phone/log_wrapper.h"
#include "phone/oqe.h"
#include "phone/system_properties.h"

namespace oqe {

void Debugger::setLogLevel(int32_t level, const char* property) { logLevel = getIntProperty(property, level); }

int32_t Debugger::printLog(int32_t priority, const char* tag, const char* line) {
  // Passed as an argument and not as the format, so percent signs in the line stay as they are.
  return __v_android_log_print(priority, tag, "%s", line);
}

int64_t TimeCounter::getUTime() {
  using namespace std::chrono;
  // This clock never goes back, so differences are durations, but its values don't tell the time
  // of day.
  return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

std::string TimeStamp::getTimestamp() {
  timespec now;
  timespec_get(&now, TIME_UTC);
  tm local;
  localtime_r(&now.tv_sec, &local);
  char text[32];
  const size_t length = strftime(text, sizeof text, "%Y%m%d_%H%M%S", &local);
  // The division cuts: 999,999,999 ns gives 999, so three digits suffice.
  snprintf(text + length, sizeof text - length, "_%03d", static_cast<int>(now.tv_nsec / 1'000'000));
  return text;
}

int32_t getIntProperty(const char* name, int32_t defaultValue) {
  char text[PROP_VALUE_MAX] = "";
  if (!name || __system_property_get(name, text) <= 0) return defaultValue;
  char* end = text;
  // Base 0 also takes 0x10 as 16 and 010 as 8. Text after the number is ignored.
  const long value = strtol(text, &end, 0);
  return end == text ? defaultValue : static_cast<int32_t>(value);
}

}  // namespace oqe
