#include "fenx/base/debugger.h"

#include "fenx/base/bmp.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/image_file.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/property.h"

using namespace kelo;

namespace oqe {
namespace {

constexpr int32_t kUnsetLogLevel = 1;

bool hasName(const char* key) { return key && *key; }

// Null, with a log line, for a key that was never set; null without one where there is no key. The caller holds the
// lock.
template <class Settings>
auto* find(Settings& settings, const char* kind, const char* key) {
  const auto found = hasName(key) ? settings.find(key) : settings.end();
  const bool missing = found == settings.end();
  if (missing && hasName(key)) FENX_LOG(Error, "%s %s not exist", kind, key);
  return missing ? nullptr : &found->second;
}

const char* rawExtension(uint32_t format) {
  switch (format) {
    case kPixelBGR:
      return "bgr";
    case kPixelRGB:
    case kPixelRGB16:
      return "rgb";
    case kPixelGray:
      return "gray";
    case kPixelNV12:
      return "nv12";
    case kPixelNV21:
      return "nv21";
    case kPixelP010:
      return "p010";
    default:
      return "dat";
  }
}

}  // namespace

DebuggerEx::DebuggerEx() = default;
DebuggerEx::~DebuggerEx() = default;

void DebuggerEx::setLogLevel(int32_t level, const char* key) {
  if (!hasName(key)) return;
  std::lock_guard guard(lock_);
  logLevels_[key] = intProperty(key, level);
}

int32_t DebuggerEx::getLogLevel(const char* key) const {
  std::lock_guard guard(lock_);
  const int32_t* level = find(logLevels_, "logKey", key);
  return level ? *level : kUnsetLogLevel;
}

void DebuggerEx::setDumpEnable(const char* key) {
  if (!hasName(key)) return;
  const int32_t level = intProperty(key, 0);
  FENX_LOG(Info, "%s dumpLevel %d", key, level);
  std::lock_guard guard(lock_);
  dumps_[key].level = level;
}

bool DebuggerEx::hasDumps(const char* key) const {
  std::lock_guard guard(lock_);
  return dumps_.contains(key);
}

void DebuggerEx::setDumpPath(const char* key, const char* path) {
  std::lock_guard guard(lock_);
  if (DumpSettings* dump = find(dumps_, "dumpKey", key)) dump->path = path;
}

void DebuggerEx::setDumpFilePrefix(const char* key, const char* prefix) {
  std::lock_guard guard(lock_);
  if (DumpSettings* dump = find(dumps_, "dumpKey", key)) dump->filePrefix = prefix;
}

DebuggerEx::DumpSettings DebuggerEx::dumpSettings(const char* key) const {
  std::lock_guard guard(lock_);
  const DumpSettings* dump = find(dumps_, "dumpKey", key);
  return dump ? *dump : DumpSettings();
}

int32_t DebuggerEx::getDumpLevel(const char* key) const { return dumpSettings(key).level; }
bool DebuggerEx::dumpEnable(const char* key) const { return getDumpLevel(key) != 0; }
std::string DebuggerEx::getDumpPath(const char* key) const { return dumpSettings(key).path; }
std::string DebuggerEx::getDumpFilePrefix(const char* key) const { return dumpSettings(key).filePrefix; }

std::string DebuggerEx::dumpImage(const char* key, const std::string& name, const VImage& image, bool raw) const {
  if (!dumpEnable(key)) return "";
  const bool bmp = !raw && fitsBmp(image.u32PixelArrayFormat);
  const std::string size = std::to_string(image.i32Width) + "x" + std::to_string(image.i32Height);
  const std::string path =
      dumpFilePath(*this, key, name + "_" + size + "." + (bmp ? "bmp" : rawExtension(image.u32PixelArrayFormat)));
  const Status status = bmp ? ImgOps::dumpImage(image, path) : ImgOps::dumpRaw(image, path);
  return status.ok() ? path : "";
}

std::string DebuggerEx::dumpImage(const char* key, const std::string& name, const VImageF& image, bool raw) const {
  return dumpImage(key, name, VImageF2VImage(image), raw);
}

std::string DebuggerEx::dumpJsonFile(const char* key, const std::string& name, JsonWriter& document) const {
  if (!dumpEnable(key)) return "";
  const std::string path = dumpFilePath(*this, key, name + ".json");
  return document.dump(path.c_str()) == 0 ? path : "";
}

int32_t DebuggerEx::addWatermark(const char* key, const std::string& text, const VImage& image, VPoint position,
                                 int32_t scale, bool turned) const {
  if (!hasName(key)) return kFenxBadArgument;
  {
    std::lock_guard guard(lock_);
    const DumpSettings* dump = find(dumps_, "dumpKey", key);
    if (!dump) return kFenxFailed;
    if (!dump->level) return kFenxOk;
  }
  return fenxResultOf(ImgOps::drawText(image, text, position, scale, turned));
}

std::string dumpFilePath(const DebuggerEx& debugger, const char* key, const std::string& name) {
  return debugger.getDumpPath(key) + "/" + debugger.getDumpFilePrefix(key) + "_" + name;
}

DebuggerEx* DefaultEx::getDebugger() {
  static DebuggerEx g_default_debuggerex;
  return &g_default_debuggerex;
}

}  // namespace oqe
