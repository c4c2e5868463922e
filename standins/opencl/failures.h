// Makes the test library fail, and says what it still holds.
#pragma once

#include "kelo/api.h"

// The function fails after so many calls from now on, once and for all; null lets everything work again.
KELO_API void failOpenCL(const char* function, int32_t calls);

// Objects that were made and not released.
KELO_API int32_t openCLObjects(void);
