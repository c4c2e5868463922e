// Writes images and other data to files, for a look from outside.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>

#include "imagelib/base/log.h"
#include "kelo/faces.h"
#include "kelo/image.h"

namespace kelo {

// A new file of plain values. It may show people, so only its owner can read it.
class DumpFile {
 public:
  explicit DumpFile(const std::string& path);
  // Whether all has reached the file so far.
  explicit operator bool() const { return file_ && fflush(file_.get()) == 0; }

  // Without values it writes nothing.
  template <class T>
  void write(const T* values, int64_t count) {
    if (file_ && values && count > 0 && fwrite(values, sizeof(T), count, file_.get()) < static_cast<size_t>(count))
      file_.reset();
  }
  // Each list behind its length.
  void write(const VOUTLINES& outlines);

 private:
  std::unique_ptr<FILE, int (*)(FILE*)> file_;
};

// The same with a line in an engine's log, which says who writes it, and one where that fails.
DumpFile newDumpFile(const EngineLog& log, const char* writer, const std::string& path);

// How the paths of one run's dumps begin: a folder and the time.
std::string newDumpBase(const std::string& folder);
// The same for engines that count the time in seconds and microseconds.
std::string newSecondsDumpBase(const std::string& folder);

// Grey, BGR, NV21 and BGRA images become "<base>_<width>X<height>.Gray" and the like, each row as long as its pitch.
// Returns the path; empty when nothing was written.
std::string dumpRaw(const VImage& image, const std::string& base);

}  // namespace kelo
