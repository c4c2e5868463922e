// The system tracer of the phone's libcutils.so.
#pragma once

#include "kelo/api.h"

KELO_API void atrace_begin_body(const char* name);
KELO_API void atrace_end_body(void);
KELO_API uint64_t atrace_get_enabled_tags(void);
