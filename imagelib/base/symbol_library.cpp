#include "imagelib/base/symbol_library.h"

#include <dlfcn.h>

#include <utility>

namespace kelo {
namespace {

std::string loaderError() {
  const char* text = dlerror();
  return text ? text : "";
}

}  // namespace

SymbolLibrary::SymbolLibrary(const char* path) : handle_(dlopen(path, RTLD_NOW)) {
  if (!handle_) error_ = loaderError();
}

SymbolLibrary::~SymbolLibrary() {
  if (handle_) dlclose(handle_);
}

SymbolLibrary::SymbolLibrary(SymbolLibrary&& other) noexcept { *this = std::move(other); }

SymbolLibrary& SymbolLibrary::operator=(SymbolLibrary&& other) noexcept {
  std::swap(handle_, other.handle_);
  std::swap(missing_, other.missing_);
  std::swap(error_, other.error_);
  return *this;
}

void* SymbolLibrary::findSymbol(const char* name) {
  if (!handle_) return nullptr;  // the loader would look in the whole program
  void* symbol = dlsym(handle_, name);
  if (!symbol && missing_.empty()) {
    missing_ = name;
    error_ = loaderError();
  }
  return symbol;
}

}  // namespace kelo
