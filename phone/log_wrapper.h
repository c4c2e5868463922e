// The log wrapper of the camera stack.
#pragma once

#include "kelo/api.h"

KELO_API int __v_android_log_print(int priority, const char* tag, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
