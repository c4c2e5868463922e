// Where the log's lines go in place of standard error.
#pragma once

#include "kelo/api.h"

// The sink gets finished lines, possibly from several threads at once; null restores the default.
typedef void LogSink(void* user, int priority, const char* tag, const char* line);
KELO_API void setLogSink(LogSink* sink, void* user);
