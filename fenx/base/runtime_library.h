// Opens the libraries that a phone may lack, and logs what was missing.
#pragma once

#include <initializer_list>

#include "imagelib/base/symbol_library.h"

namespace kelo {

SymbolLibrary openLibrary(const char* path, std::initializer_list<const char*> names);

}  // namespace kelo
