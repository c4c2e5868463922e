#include "fenx/beauty/settings_file.h"

namespace kelo {

KeloFenxBufferData SettingsFile::read(const char* path) {
  if (!path) path = "";
  std::error_code missing;
  const auto changed = std::filesystem::last_write_time(path, missing);
  if (missing) {
    file_.reset();
    return {};
  }
  if (!file_ || path_ != path || changed_ != changed) {
    path_ = path;
    changed_ = changed;
    file_ = std::make_unique<oqe::FileReader>(path);
  }
  if (!file_->getData()) return file_.reset(), KeloFenxBufferData{};
  return {file_->getData(), static_cast<int32_t>(file_->getSize())};
}

}  // namespace kelo
