#include "fenx/beauty/settings_file.h"

namespace kelo {

FileState::FileState(const char* name) : path(name ? name : "") {
  std::error_code missing;
  const auto time = std::filesystem::last_write_time(path, missing);
  if (!missing) changed = time;
}

KeloFenxBufferData SettingsFile::read(const char* path) {
  const FileState state(path);
  if (!state.changed) {
    file_.reset();
    return {};
  }
  if (!file_ || state != state_) {
    state_ = state;
    file_ = std::make_unique<oqe::FileReader>(state.path.c_str());
  }
  if (!file_->getData()) return file_.reset(), KeloFenxBufferData{};
  return {file_->getData(), static_cast<int32_t>(file_->getSize())};
}

}  // namespace kelo
