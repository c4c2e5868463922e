#include "fenx/codec/jpeg_codec.h"

#include <turbojpeg.h>

#include "fenx/base/runtime_library.h"

namespace kelo {
namespace {

struct TurboJpegSymbol : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(tjInitDecompress);
  KELO_SYMBOL(tjDestroy);
  KELO_SYMBOL(tjDecompressHeader3);
  KELO_SYMBOL(tjDecompress2);
};

// The decoder goes over the whole picture for each scan, and a scan may take a few bytes only.
bool isSoonDecoded(std::span<const uint8_t> file, int64_t width, int64_t height) {
  constexpr int64_t kMostPixels = 2'000'000'000;  // 10 scans of 200 megapixels
  int64_t scans = 0;
  for (size_t i = 1; i < file.size(); ++i) scans += file[i - 1] == 0xFF && file[i] == 0xDA;
  return scans * width * height <= kMostPixels;
}

}  // namespace

Status jpegDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray) {
  const TurboJpegSymbol jpeg("libturbojpeg.so");
  if (!isComplete(jpeg)) return Cause::kUnsupported;
  const tjhandle decoder = jpeg.tjInitDecompress();
  if (!decoder) return Cause::kFailed;
  int width = 0, height = 0, subsampling = 0, colors = 0;
  const bool isDecoded =
      jpeg.tjDecompressHeader3(decoder, file.data(), file.size(), &width, &height, &subsampling, &colors) == 0 &&
      width == gray.width && height == gray.height && isSoonDecoded(file, width, height) &&
      jpeg.tjDecompress2(decoder, file.data(), file.size(), gray.data, width, static_cast<int>(gray.pitch), height,
                         TJPF_GRAY, TJFLAG_LIMITSCANS) == 0;
  jpeg.tjDestroy(decoder);
  return isDecoded ? Status() : Cause::kFailed;
}

}  // namespace kelo
