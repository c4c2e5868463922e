/*
 * Opens a shared library with dlopen, resolves functions in it by name and keeps the first
 * failure, be it of the opening or of a lookup, for later questions.
 */
#include "imagelib/base/symbol_library.h"

#include <dlfcn.h>

#include <cstdio>
#include <utility>

namespace kelo {

SymbolLibrary::SymbolLibrary(const char* path) : handle_(dlopen(path, RTLD_NOW)) {
  snprintf(path_.data(), path_.size(), "%s", path);
  if (!handle_) keepError();
}

SymbolLibrary::~SymbolLibrary() {
  if (handle_) dlclose(handle_);
}

SymbolLibrary::SymbolLibrary(SymbolLibrary&& other) noexcept { *this = std::move(other); }

SymbolLibrary& SymbolLibrary::operator=(SymbolLibrary&& other) noexcept {
  std::swap(handle_, other.handle_);
  std::swap(missing_, other.missing_);
  std::swap(path_, other.path_);
  std::swap(error_, other.error_);
  return *this;
}

void* SymbolLibrary::findSymbol(const char* name) {
  if (!handle_) return nullptr;  // the loader would look in the whole program
  void* symbol = dlsym(handle_, name);
  if (!symbol && !missing_) {
    // Keeps the caller's pointer and no copy, so the name has to outlive the object, as a string
    // literal does.
    missing_ = name;
    keepError();
  }
  return symbol;
}

void SymbolLibrary::keepError() {
  const char* text = dlerror();
  snprintf(error_.data(), error_.size(), "%s", text ? text : "");
}

}  // namespace kelo
