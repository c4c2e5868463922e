/*
 * Hands out a file's bytes from one reader, which is replaced when the path or the time of the
 * last status change differs.
 */
#include "fenx/beauty/settings_file.h"

#include <sys/stat.h>

namespace kelo {

FileState::FileState(const char* name) : path(name ? name : "") {
  struct stat file;
  if (stat(path.c_str(), &file) == 0) changed = int64_t{file.st_ctim.tv_sec} * 1'000'000'000 + file.st_ctim.tv_nsec;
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
  // Without the reader, the next call tries again even if the file's state is the same.
  if (!file_->getData()) return file_.reset(), KeloFenxBufferData{};
  return {file_->getData(), static_cast<int32_t>(file_->getSize())};
}

}  // namespace kelo
