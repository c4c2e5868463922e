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

SymbolLibrary::SymbolLibrary(const char* path, std::initializer_list<const char*> names)
    : handle_(dlopen(path, RTLD_NOW)) {
  if (!handle_) {
    error_ = loaderError();
    return;
  }
  for (const char* name : names) {
    void* symbol = dlsym(handle_, name);
    if (!symbol) {
      missing_ = name;
      error_ = loaderError();
      symbols_.clear();
      dlclose(std::exchange(handle_, nullptr));
      return;
    }
    symbols_.push_back(symbol);
  }
}

SymbolLibrary::~SymbolLibrary() {
  if (handle_) dlclose(handle_);
}

SymbolLibrary::SymbolLibrary(SymbolLibrary&& other) noexcept { *this = std::move(other); }

SymbolLibrary& SymbolLibrary::operator=(SymbolLibrary&& other) noexcept {
  std::swap(handle_, other.handle_);
  std::swap(symbols_, other.symbols_);
  std::swap(missing_, other.missing_);
  std::swap(error_, other.error_);
  return *this;
}

}  // namespace kelo
