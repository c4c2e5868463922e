// Takes one of the phone's libraries away while it lives. For tests that link `missing_library`; only what the test
// program itself opens at run time is missing.
#pragma once

#include <string>

namespace kelo::testing {

class MissingLibrary {
 public:
  explicit MissingLibrary(std::string name);  // like "libkelo_bokeh.so"
  ~MissingLibrary();
  MissingLibrary(const MissingLibrary&) = delete;
  MissingLibrary& operator=(const MissingLibrary&) = delete;
};

}  // namespace kelo::testing
