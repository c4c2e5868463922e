/*
 * Turns engine status codes into short texts and writes error lines to the Android log. The two
 * halves are independent: the text lookup is a pure table read, while logging formats the caller's
 * message first and then wraps it with date, file, function and line. Both work on local or
 * constant data, so nothing is kept between calls.
 */
#include "ruva/ruva_log.h"

#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <iterator>

#include "imagelib/base/log.h"
#include "phone/log_wrapper.h"

namespace kelo {
namespace {

// By the lowest bits of a status.
constexpr const char* kStatusTexts[] = {"Success",          "Out of Memory",        "Unknow Error",
                                        "Invalid Arg",      "Arg Not Implemented",  "No Memory",
                                        "Bad State",        "Func Not Implemented", "Expired",
                                        "Buffer OverFlow",  "Buffer Error",         "File Not Exist",
                                        "File Cannot Open", "Ops Not Implemented",  "Image Not Implemented",
                                        "Buffer UnderFlow", "Double Free",          "File Error",
                                        "Thirdparty Error", "Invalid Pointer",      "Ops Not Init",
                                        "Syscall Error",    "Queue Overflow",       "Invalid call",
                                        "Error None"};

}  // namespace

const char* ruva_status_text(ruva_status status) {
  // Just the low twelve bits count, so 0xF0000014 gives 20, "Ops Not Init", and 0xF0005003 gives
  // 3, "Invalid Arg"; an index past the table gives an empty text.
  const uint32_t index = status & 0xFFF;
  return index < std::size(kStatusTexts) ? kStatusTexts[index] : "";
}

void ruva_log(const char* file, const char* function, int line, const char* format, ...) {
  // Longer messages are cut to 4095 characters and a terminator.
  char message[4096];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);

  // The sample date sizes the array: 19 characters and the terminator.
  char date[sizeof "2000-01-01 00:00:00"] = "";
  const std::time_t now = std::time(nullptr);
  std::tm local = {};
  strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", localtime_r(&now, &local));
  __v_android_log_print(kLogError, "LOG_RUVA", "[%s|ERROR]%s[%s|%s|%d]\n", date, message, file, function, line);
}

}  // namespace kelo
