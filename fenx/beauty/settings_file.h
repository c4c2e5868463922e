// A file that the settings of a frame name. It is read again only when another is named or the file itself has changed.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

class SettingsFile {
 public:
  // Without data when there is no such file; null names none.
  KeloFenxBufferData read(const char* path);

 private:
  std::string path_;
  std::filesystem::file_time_type changed_;
  std::unique_ptr<oqe::FileReader> file_;
};

}  // namespace kelo
