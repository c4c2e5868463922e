// A library opened at run time and the functions that are called in it. One list gives names and types:
//
//   struct TracerLibrary : SymbolLibrary {
//     using SymbolLibrary::SymbolLibrary;
//     KELO_SYMBOL(atrace_begin_body);
//     KELO_SYMBOL(atrace_end_body);
//   };
//   const TracerLibrary tracer("libcutils.so");
//   if (tracer.complete()) tracer.atrace_begin_body("section");
#pragma once

#include <array>

// A pointer to a function that a header declares, looked up in the library.
#define KELO_SYMBOL(function) decltype(&::function) function = find<decltype(&::function)>(#function)

namespace kelo {

class SymbolLibrary {
 public:
  SymbolLibrary() = default;
  explicit SymbolLibrary(const char* path);
  ~SymbolLibrary();
  SymbolLibrary(SymbolLibrary&& other) noexcept;
  SymbolLibrary& operator=(SymbolLibrary&& other) noexcept;

  // Whether the library is open and has every function.
  bool complete() const { return handle_ && !missing_; }
  const void* handle() const { return handle_; }
  const char* path() const { return path_.data(); }
  // Why it isn't: the first missing name (null when the file itself didn't open) and the loader's own words.
  const char* missing() const { return missing_; }
  const char* error() const { return error_.data(); }

 protected:
  // Null for a function that the library lacks.
  template <class Function>
  Function find(const char* name) {
    return reinterpret_cast<Function>(findSymbol(name));
  }

 private:
  void* findSymbol(const char* name);
  void keepError();

  void* handle_ = nullptr;
  const char* missing_ = nullptr;
  std::array<char, 64> path_ = {};
  std::array<char, 256> error_ = {};
};

}  // namespace kelo
