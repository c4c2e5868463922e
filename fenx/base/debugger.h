// What is logged and dumped under a key, which is also the name of the system property that says how much.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <unordered_map>

#include "fenx/base/draw_text.h"
#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace oqe {

// Any thread may call. A null or empty key has no settings; any other that was never set is logged when it is asked
// for.
class KELO_EXPORT DebuggerEx {
 public:
  DebuggerEx();
  ~DebuggerEx();

  // The property's value, or `level` while it is not set.
  void setLogLevel(int32_t level, const char* key);
  int32_t getLogLevel(const char* key) const;

  // Takes the dump level from the property. Only then can the key have a path and a prefix.
  void setDumpEnable(const char* key);
  bool hasDumps(const char* key) const;  // whether that was done; logs nothing
  void setDumpPath(const char* key, const char* path);
  void setDumpFilePrefix(const char* key, const char* prefix);
  int32_t getDumpLevel(const char* key) const;
  bool dumpEnable(const char* key) const;
  std::string getDumpPath(const char* key) const;
  std::string getDumpFilePrefix(const char* key) const;

  // Each writes while the key's dump level isn't 0 and returns the file's path; empty when nothing was written. `raw`
  // keeps colour and gray images from becoming BMP files. Nobody here calls the one for VImageF.
  std::string dumpImage(const char* key, const std::string& name, const VImage& image, bool raw) const;
  std::string dumpImage(const char* key, const std::string& name, const VImageF& image, bool raw) const;
  std::string dumpJsonFile(const char* key, const std::string& name, JsonWriter& document) const;

  // Draws while the key's dump level isn't 0; see ImgOps::drawText. One of the main interface's result codes.
  int32_t addWatermark(const char* key, const std::string& text, const VImage& image, VPoint position, int32_t scale,
                       bool turned) const;

 private:
  struct DumpSettings {
    int32_t level = 0;
    std::string path;
    std::string filePrefix;
  };
  // Of a key that was never set: level 0 and empty texts.
  DumpSettings dumpSettings(const char* key) const;

  mutable std::mutex lock_;
  std::unordered_map<std::string, int32_t> logLevels_;
  std::unordered_map<std::string, DumpSettings> dumps_;
};

// <dump path>/<prefix>_<name>
std::string dumpFilePath(const DebuggerEx& debugger, const char* key, const std::string& name);

class KELO_EXPORT DefaultEx {
 public:
  static DebuggerEx* getDebugger();
};

}  // namespace oqe
