/*
 * Moves whole buffers between memory and files and reports the outcome as byte counts or result
 * codes. FileReader builds on FileOps: it asks for the length, reads that many bytes and keeps
 * them only when all have arrived.
 */
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string_view>

#include "phone/oqe.h"

namespace oqe {
namespace {

// Results of FileOps::read, which callers hand on.
constexpr int32_t kReadAll = 0;
constexpr int32_t kTooShort = 2;
constexpr int32_t kNotOpened = 18;

constexpr int64_t kLargestFile = INT32_MAX;  // what a FileReader takes into memory

struct Close {
  void operator()(FILE* file) const { fclose(file); }
};
using File = std::unique_ptr<FILE, Close>;

File open(const char* path, const char* mode) { return File(path ? fopen(path, mode) : nullptr); }

}  // namespace

int64_t FileOps::write(const char* path, const void* data, int64_t size, bool append) {
  const File file = open(path, append ? "ab" : "wb");
  if (!file || size < 0) return -1;
  setvbuf(file.get(), nullptr, _IONBF, 0);  // so that only what reached the file is counted
  return static_cast<int64_t>(fwrite(data, 1, static_cast<size_t>(size), file.get()));
}

int64_t FileOps::size(const char* path) {
  std::error_code error;
  // On failure file_size returns the largest uintmax_t, which the cast turns into -1.
  return path ? static_cast<int64_t>(std::filesystem::file_size(path, error)) : -1;
}

int32_t FileOps::read(const char* path, void* destination, int64_t size) {
  const File file = open(path, "rb");
  if (!file) return kNotOpened;
  const size_t wanted = size > 0 ? static_cast<size_t>(size) : 0;
  // A size of zero or less succeeds once the file opens, and a file longer than asked for counts
  // as read.
  return fread(destination, 1, wanted, file.get()) == wanted ? kReadAll : kTooShort;
}

std::string FileOps::basename(const char* path) {
  const std::string_view text = path ? path : "";
  // Without a slash, npos + 1 wraps to 0 and the whole text stays.
  return std::string(text.substr(text.rfind('/') + 1));
}

FileReader::FileReader(const char* path) : data(nullptr), size(0) {
  const int64_t length = FileOps::size(path);
  if (length < 0 || length > kLargestFile) return;
  std::unique_ptr<uint8_t[]> content(new (std::nothrow) uint8_t[length + 1]);
  if (!content || FileOps::read(path, content.get(), length) != kReadAll) return;
  content[length] = 0;  // a text can be used as it is
  // Reached only after a full read, so data stays null and size 0 on failure.
  data = content.release();
  size = length;
}

FileReader::~FileReader() { delete[] data; }

}  // namespace oqe
