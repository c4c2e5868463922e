// Whether an object dumps what it works on, decided once when it is made.
#pragma once

#include "fenx/base/debug_dumps.h"

namespace kelo {

// Logged under the object's name.
bool dumpsEnabled(const char* name, DumpLevel level);

}  // namespace kelo
