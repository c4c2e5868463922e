// Files that the settings of a frame name. They are read again only when another is named or the file itself has
// changed.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

// Which file, and when it last changed, which copies and unpacked files can't take over like a time of modification.
struct FileState {
  FileState() = default;
  explicit FileState(const char* name);  // null names none
  friend bool operator==(const FileState&, const FileState&) = default;

  std::string path;
  std::optional<int64_t> changed;  // in ns; none where there is no such file
};

class SettingsFile {
 public:
  // Without data when there is no such file; null names none.
  KeloFenxBufferData read(const char* path);

 private:
  FileState state_;
  std::unique_ptr<oqe::FileReader> file_;
};

}  // namespace kelo
