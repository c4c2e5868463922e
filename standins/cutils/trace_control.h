#pragma once

#include "kelo/api.h"

// The tags that are collected: none unless a test says so.
KELO_API void setTraceTags(uint64_t tags);
// The innermost open section of the calling thread, "" outside of all.
KELO_API const char* openTraceSection(void);
