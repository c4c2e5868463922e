// Libraries of the phone: the log says what of them is missing, and when they are closed.
#pragma once

#include "imagelib/base/symbol_library.h"

namespace kelo {

struct RuntimeLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  RuntimeLibrary() = default;
  ~RuntimeLibrary();
  RuntimeLibrary(RuntimeLibrary&&) = default;
  RuntimeLibrary& operator=(RuntimeLibrary&&) = default;
};

// The log says why it isn't.
bool isComplete(const SymbolLibrary& library);

}  // namespace kelo
