#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>

namespace kelo {

// Ends a tool where the library refuses something.
inline void check(int64_t result, const char* what) {
  if (result != 0) throw std::runtime_error(std::string(what) + " failed with " + std::to_string(result));
}

}  // namespace kelo
