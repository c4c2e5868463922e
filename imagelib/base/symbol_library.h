// A library opened at run time, with all of a list of functions or none.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

namespace kelo {

class SymbolLibrary {
 public:
  SymbolLibrary() = default;
  SymbolLibrary(const char* path, std::initializer_list<const char*> names);
  ~SymbolLibrary();
  SymbolLibrary(SymbolLibrary&& other) noexcept;
  SymbolLibrary& operator=(SymbolLibrary&& other) noexcept;

  bool loaded() const { return handle_ != nullptr; }
  void* handle() const { return handle_; }
  // Why nothing is loaded: the first missing name (empty when the file itself didn't open) and the loader's own words.
  const std::string& missing() const { return missing_; }
  const std::string& error() const { return error_; }

  // The function at a place of the list of names: library.function<int(void*)>(2)(object).
  template <class Signature>
  Signature* function(size_t index) const {
    return reinterpret_cast<Signature*>(symbols_[index]);
  }

 private:
  void* handle_ = nullptr;
  std::vector<void*> symbols_;
  std::string missing_;
  std::string error_;
};

}  // namespace kelo
