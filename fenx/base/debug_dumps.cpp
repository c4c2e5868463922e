#include "fenx/base/debug_dumps.h"

#include "fenx/base/debugger.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/image_file.h"
#include "fenx/base/log.h"

namespace kelo {
namespace {

constexpr uint32_t kPlainBytes = 0;

}  // namespace

bool dumpsEnabled(const char* name, DumpLevel level) {
  const oqe::DebuggerEx& debugger = *oqe::DefaultEx::getDebugger();
  const int32_t dumpLevel = debugger.hasDumps(kDumpKey) ? debugger.getDumpLevel(kDumpKey) : 0;
  const bool enabled = dumpLevel & level;
  FENX_LOG(Info, "%s dumpLevel %d dumpEnable %d", name, dumpLevel, enabled);
  return enabled;
}

DumpPlace dumpPlace() {
  const oqe::DebuggerEx& debugger = *oqe::DefaultEx::getDebugger();
  if (!debugger.hasDumps(kDumpKey)) return {};
  return {debugger.getDumpPath(kDumpKey), debugger.getDumpFilePrefix(kDumpKey)};
}

std::string dumpFilePath(const std::string& name) {
  return oqe::dumpFilePath(*oqe::DefaultEx::getDebugger(), kDumpKey, name);
}

std::string dumpImageIfEnabled(const std::string& name, const VImage& image, bool enabled, bool raw) {
  if (!enabled) return "";
  const uint32_t format = image.u32PixelArrayFormat;
  if (format != kPlainBytes && format != kPixelRGBA && format != kPixelU16)
    return oqe::DefaultEx::getDebugger()->dumpImage(kDumpKey, name, image, raw);

  // The name tells how long a row in the file is.
  const int32_t stride = image.pi32Pitch[0];
  const std::string height = std::to_string(image.i32Height);
  const std::string path =
      dumpFilePath(name + "_" + std::to_string(image.i32Width) + "x" + height + "_" + std::to_string(stride) + "x" +
                   height + (format == kPixelU16 ? ".gray16u" : ".dat"));
  VImage rows = image;
  if (format == kPlainBytes) {
    rows.u32PixelArrayFormat = kPixelGray;
    rows.i32Width = stride;
  }
  return oqe::ImgOps::dumpRaw(rows, path).ok() ? path : "";
}

std::string dumpImageIfEnabled(const std::string& name, const VImageF& image, bool enabled, bool raw) {
  return enabled ? dumpImageIfEnabled(name, VImageF2VImage(image), enabled, raw) : "";
}

std::string dumpDataIfEnabled(const std::string& name, const void* data, int64_t size, bool enabled) {
  if (!enabled) return "";
  const std::string path = dumpFilePath(name + ".dat");
  return oqe::FileOps::write(path.c_str(), data, size, false) == size ? path : "";
}

}  // namespace kelo
