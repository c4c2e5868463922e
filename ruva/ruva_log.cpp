#include "ruva/ruva_log.h"

#include <cstdarg>
#include <cstdio>
#include <ctime>

#include "imagelib/base/log.h"
#include "phone/log_wrapper.h"

namespace kelo {

void ruva_log(const char* file, const char* function, int line, const char* format, ...) {
  char message[4096];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(message, sizeof message, format, arguments);
  va_end(arguments);

  char date[sizeof "2000-01-01 00:00:00"] = "";
  const std::time_t now = std::time(nullptr);
  std::tm local = {};
  strftime(date, sizeof date, "%Y-%m-%d %H:%M:%S", localtime_r(&now, &local));
  __v_android_log_print(kLogError, "LOG_RUVA", "[%s|ERROR]%s[%s|%s|%d]\n", date, message, file, function, line);
}

}  // namespace kelo
