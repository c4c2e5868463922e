/*
 * Formats each message into a buffer on the stack and hands it to the sink that was set, or else
 * to standard error.
 */
#include "phone/log_wrapper.h"
#include "standins/log/log_sink.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <shared_mutex>

namespace {

constexpr char kPriorityLetters[] = "??VDIWEF";

std::shared_mutex sinkLock;
LogSink* currentSink = nullptr;
void* sinkUser = nullptr;

void printToStderr(int priority, const char* tag, const char* line) {
  // Priority 4 gives 'I'; numbers outside the table give '?'.
  const char letter = priority >= 0 && priority <= 7 ? kPriorityLetters[priority] : '?';
  const size_t length = __builtin_strlen(line);
  const bool ended = length && line[length - 1] == '\n';
  fprintf(stderr, "%c/%s: %s%s", letter, tag, line, ended ? "" : "\n");
}

}  // namespace

int __v_android_log_print(int priority, const char* tag, const char* format, ...) {
  char line[2048];
  va_list arguments;
  va_start(arguments, format);
  // Longer messages are cut to 2047 characters, but the length returned is the uncut one.
  const int length = vsnprintf(line, sizeof line, format, arguments);
  va_end(arguments);

  // Shared, so threads can log at once. Once setLogSink returns, no call to the old sink is
  // running; a sink that called setLogSink itself would deadlock.
  std::shared_lock lock(sinkLock);
  if (currentSink)
    currentSink(sinkUser, priority, tag, line);
  else
    printToStderr(priority, tag, line);
  return length;
}

void setLogSink(LogSink* sink, void* user) {
  std::unique_lock lock(sinkLock);
  currentSink = sink;
  sinkUser = user;
}
