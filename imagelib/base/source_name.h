// The name of a source file without its folders, for log lines.
#pragma once

#include <source_location>
#include <string_view>

namespace kelo {

constexpr const char* sourceName(const std::source_location& at) {
  const std::string_view path = at.file_name();
  return path.data() + path.rfind('/') + 1;  // npos + 1 is 0
}

}  // namespace kelo
