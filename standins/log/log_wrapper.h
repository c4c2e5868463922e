// The log wrapper of the camera stack. On Linux lines go to standard error, or to a test that captures them.
#pragma once

#include "kelo/api.h"

KELO_API int __v_android_log_print(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

// Only in this stand-in. The sink gets finished lines, possibly from several threads at once; null restores the
// default.
typedef void LogSink(void* user, int priority, const char* tag, const char* line);
KELO_API void setLogSink(LogSink* sink, void* user);
