// Linked into tests that work on the test library. Its runtime keeps what it made until the process ends.
#include "kelo/api.h"

KELO_API const char* __lsan_default_suppressions();
const char* __lsan_default_suppressions() { return "leak:libpocl\nleak:libLLVM\nleak:libOpenCL.so.1\n"; }
