// The system tracer of the phone's libcutils.so. On Linux it collects nothing unless a test says so.
#pragma once

#include "kelo/api.h"

KELO_API void atrace_begin_body(const char* name);
KELO_API void atrace_end_body(void);
KELO_API uint64_t atrace_get_enabled_tags(void);

// Only in this stand-in. The tags that are collected, and the innermost open section of the calling thread ("" outside
// of all).
KELO_API void setTraceTags(uint64_t tags);
KELO_API const char* openTraceSection(void);
