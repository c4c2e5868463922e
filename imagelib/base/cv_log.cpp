/*
 * Formats a message once and sends it to the platform log and to standard output, if the shared
 * debug level reaches kLogFailures. The failure helpers go through it and return their status
 * whether or not the line was printed.
 */
#include "imagelib/base/cv_log.h"

#include <cstdarg>
#include <cstdio>
#include <string_view>

#include "imagelib/base/shared_word.h"
#include "imagelib/base/source_name.h"
#include "kelo/image.h"
#include "phone/log_wrapper.h"

namespace kelo {

void cvPrint(LogPriority priority, const char* format, ...) {
  if (loadShared(g_RI30_debug_level) < kLogFailures) return;
  char line[1024];
  va_list arguments;
  va_start(arguments, format);
  // Text beyond 1023 characters is cut off; a newline lost that way is added again for standard
  // output.
  vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);
  __v_android_log_print(priority, "LOG_DBG", "%s", line);
  const std::string_view text = line;
  printf("%s%s", line, text.ends_with('\n') ? "" : "\n");
}

Status cvFailure(Status status, std::source_location at) {
  cvPrint(kLogError, "%s %d ret=%d\n", sourceName(at), static_cast<int>(at.line()), cvResultOf(status));
  return status;
}

Status cvAllocationFailure(std::source_location at) {
  const void* none = nullptr;
  cvPrint(kLogError, "%s %d ptr=%p\n", sourceName(at), static_cast<int>(at.line()), none);
  return Cause::kNoMemory;
}

}  // namespace kelo
