// Says in the log what a phone lacks.
#pragma once

#include "imagelib/base/symbol_library.h"

namespace kelo {

// Whether the library that was opened from this path is complete.
bool isComplete(const SymbolLibrary& library, const char* path);

}  // namespace kelo
