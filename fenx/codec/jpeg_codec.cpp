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

}  // namespace

Status jpegDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray) {
  const TurboJpegSymbol jpeg("libturbojpeg.so");
  if (!isComplete(jpeg)) return Cause::kUnsupported;
  const tjhandle decoder = jpeg.tjInitDecompress();
  if (!decoder) return Cause::kFailed;
  int width = 0, height = 0, subsampling = 0, colors = 0;
  const bool isDecoded =
      jpeg.tjDecompressHeader3(decoder, file.data(), file.size(), &width, &height, &subsampling, &colors) == 0 &&
      width == gray.width && height == gray.height &&
      jpeg.tjDecompress2(decoder, file.data(), file.size(), gray.data, width, static_cast<int>(gray.pitch), height,
                         TJPF_GRAY, TJFLAG_LIMITSCANS) == 0;
  jpeg.tjDestroy(decoder);
  return isDecoded ? Status() : Cause::kFailed;
}

}  // namespace kelo
