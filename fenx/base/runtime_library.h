// Libraries of the phone: the log says what of them is missing, and when they are closed.
#pragma once

#include <array>

#include "imagelib/base/symbol_library.h"

namespace kelo {

class RuntimeLibrary : public SymbolLibrary {
 public:
  RuntimeLibrary() = default;
  explicit RuntimeLibrary(const char* path);
  ~RuntimeLibrary();
  RuntimeLibrary(RuntimeLibrary&& other) noexcept;
  RuntimeLibrary& operator=(RuntimeLibrary&& other) noexcept;

 private:
  std::array<char, 32> path_ = {};
};

// Whether the library that was opened from this path is complete.
bool isComplete(const SymbolLibrary& library, const char* path);

}  // namespace kelo
