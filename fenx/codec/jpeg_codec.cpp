/*
 * Decodes a JPEG file into a gray plane with TurboJPEG, whose functions are looked up at run time,
 * so a device without the library gets a status instead.
 */
#include "fenx/codec/jpeg_codec.h"

#include <turbojpeg.h>

#include "fenx/base/runtime_library.h"
#include "imagelib/base/picture_file.h"

namespace kelo {
namespace {

struct TurboJpegSymbol : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(tjInitDecompress);
  KELO_SYMBOL(tjDestroy);
  KELO_SYMBOL(tjDecompress2);
};

}  // namespace

Status jpegDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray) {
  const TurboJpegSymbol jpeg("libturbojpeg.so");
  if (!isComplete(jpeg)) return Cause::kUnsupported;
  // The decoder writes rows of the given size into the plane, so the file must match it
  // beforehand.
  const auto [width, height] = sizeOfJpeg(file);
  if (width != gray.width || height != gray.height) return Cause::kFailed;
  const tjhandle decoder = jpeg.tjInitDecompress();
  if (!decoder) return Cause::kFailed;
  // The flag makes TurboJPEG give up on progressive files with excessively many scans.
  const bool isDecoded = jpeg.tjDecompress2(decoder, file.data(), file.size(), gray.data, width,
                                            static_cast<int>(gray.pitch), height, TJPF_GRAY, TJFLAG_LIMITSCANS) == 0;
  jpeg.tjDestroy(decoder);
  return isDecoded ? Status() : Cause::kFailed;
}

}  // namespace kelo
