#include "kelo/api.h"

// Code inside the library that calls the platform's log function stays silent; real lines go through the log wrapper.
KELO_API int __android_log_print(int, const char*, const char*, ...) { return 0; }
