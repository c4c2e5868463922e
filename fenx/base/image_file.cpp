#include "fenx/base/image_file.h"

#include <cerrno>
#include <cinttypes>
#include <cstring>
#include <vector>

#include "fenx/base/bmp.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "imagelib/base/plane.h"

using namespace kelo;

namespace oqe {
namespace {

const PixelFormat& formatOf(const VImage& image) { return pixelFormat(image.u32PixelArrayFormat); }

int32_t check(const VImage& image, const std::string& path) {
  if (!hasPixels(image) || path.empty()) {
    ALGO_LOG(Error, "check cond '%s' failed!", "img.data[0] && !filePath.empty()");
    return kFenxBadArgument;
  }
  if (!(formatOf(image).users & kMainInterface)) {
    ALGO_LOG(Error, "Unsupported image format 0x%x", image.u32PixelArrayFormat);
    return kFenxUnsupported;
  }
  ALGO_LOG(Verbose, "dumpPath %s img %s", path.c_str(), imageToString(image).c_str());
  return kFenxOk;
}

int32_t notOpened(const std::string& path) {
  ALGO_LOG(Error, "fopen %s failed! error %s", path.c_str(), strerror(errno));
  return kFenxFileNotOpened;
}

int32_t write(const std::string& path, const std::vector<uint8_t>& bytes) {
  const auto size = static_cast<int64_t>(bytes.size());
  return FileOps::write(path.c_str(), bytes.data(), size, false) == size ? kFenxOk : notOpened(path);
}

VImage withoutGaps(VImage image) {
  for (int i = 0; i < formatOf(image).planes; ++i) image.pi32Pitch[i] = formatOf(image).rowBytes(i, image.i32Width);
  return image;
}

int64_t planeBytes(const VImage& image, int plane) {
  return int64_t{image.pi32Pitch[plane]} * formatOf(image).rows(plane, image.i32Height);
}

int64_t fileBytes(const VImage& image) {
  int64_t bytes = 0;
  for (int i = 0; i < formatOf(image).planes; ++i) bytes += planeBytes(image, i);
  return bytes;
}

// The image whose planes follow each other in the bytes of a file.
VImage inFile(VImage layout, uint8_t* file) {
  for (int i = 0; i < formatOf(layout).planes; ++i) {
    layout.ppu8Plane[i] = file;
    file += planeBytes(layout, i);
  }
  return layout;
}

int32_t loadRaw(const VImage& image, const FileReader& file, const std::string& path) {
  const int64_t bufferBytes = fileBytes(image);
  if (file.size > bufferBytes) {
    ALGO_LOG(Error, "filesize is larger than image buffer size! filePath %s filesize %" PRId64 " buffsize %" PRId64 "!",
             path.c_str(), file.size, bufferBytes);
    return kFenxFileTooLarge;
  }
  const VImage layout = file.size == bufferBytes ? image : withoutGaps(image);
  if (file.size != fileBytes(layout)) return kFenxMismatch;
  copyPlanes(inFile(layout, file.data), image);
  return kFenxOk;
}

}  // namespace

int32_t ImgOps::dumpImage(const VImage& image, const std::string& path) {
  if (!fitsBmp(image.u32PixelArrayFormat)) return dumpRaw(image, path);
  const int32_t result = check(image, path);
  return result == kFenxOk ? write(path, writeBmp(image)) : result;
}

int32_t ImgOps::dumpRaw(const VImage& image, const std::string& path) {
  const int32_t result = check(image, path);
  if (result != kFenxOk) return result;
  const VImage layout = formatOf(image).planes > 1 ? withoutGaps(image) : image;
  std::vector<uint8_t> file(fileBytes(layout));
  copyPlanes(image, inFile(layout, file.data()));
  return write(path, file);
}

int32_t ImgOps::loadImage(const VImage& image, const std::string& path) {
  int32_t result = check(image, path);
  if (result != kFenxOk) return result;
  const FileReader file(path.c_str());
  if (!file.data) return notOpened(path);

  if (!fitsBmp(image.u32PixelArrayFormat))
    result = loadRaw(image, file, path);
  else if (!readBmp({file.data, static_cast<size_t>(file.size)}, image))
    result = kFenxMismatch;
  if (result == kFenxMismatch) ALGO_LOG(Error, "%s doesn't hold img %s", path.c_str(), imageToString(image).c_str());
  return result;
}

}  // namespace oqe
