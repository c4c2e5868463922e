/*
 * Writes images to files and reads them back into buffers that the caller has already made.
 * Formats that fit a BMP go that way, the rest as bare planes one after the other. Raw files have
 * no header, so loading relies on the caller's format and size and tells the layout from the
 * file's length alone. In both directions a second VImage describes the file's bytes, and
 * copyPlanes moves the pixels between the two.
 */
#include "fenx/base/image_file.h"

#include <cerrno>
#include <cinttypes>
#include <cstring>
#include <vector>

#include "fenx/base/bmp.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/plane.h"

using namespace kelo;

namespace oqe {
namespace {

const PixelFormat& formatOf(const VImage& image) { return pixelFormat(image.u32PixelArrayFormat); }

Status check(const VImage& image, const std::string& path) {
  if (!hasPixels(image) || path.empty()) {
    ALGO_LOG(Error, "check cond '%s' failed!", "img.data[0] && !filePath.empty()");
    return Cause::kMissing;
  }
  if (!(formatOf(image).users & kMainInterface)) {
    ALGO_LOG(Error, "Unsupported image format 0x%x", image.u32PixelArrayFormat);
    return Cause::kUnsupported;
  }
  ALGO_LOG(Verbose, "dumpPath %s img %s", path.c_str(), imageToString(image).c_str());
  return {};
}

Status notOpened(const std::string& path) {
  ALGO_LOG(Error, "fopen %s failed! error %s", path.c_str(), strerror(errno));
  return kFileNotOpened;
}

Status write(const std::string& path, const std::vector<uint8_t>& bytes) {
  const auto size = static_cast<int64_t>(bytes.size());
  // Fewer bytes written than asked for count as a failure too.
  return FileOps::write(path.c_str(), bytes.data(), size, false) == size ? Status() : notOpened(path);
}

// Changes the strides of its own copy of the record; the pixels stay where they are, so the result
// serves as a layout, not as an image to read.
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

// Takes a file with the buffer's strides or one without gaps. For NV21 at 642 x 480 in a buffer
// with strides of 648, that is 466,560 or 462,240 bytes; other lengths up to the buffer's size are
// a mismatch.
Status loadRaw(const VImage& image, const FileReader& file, const std::string& path) {
  const int64_t bufferBytes = fileBytes(image);
  if (file.size > bufferBytes) {
    ALGO_LOG(Error, "filesize is larger than image buffer size! filePath %s filesize %" PRId64 " buffsize %" PRId64 "!",
             path.c_str(), file.size, bufferBytes);
    return kFileTooLarge;
  }
  const VImage layout = file.size == bufferBytes ? image : withoutGaps(image);
  if (file.size != fileBytes(layout)) return Cause::kMismatch;
  copyPlanes(inFile(layout, file.data), image);
  return {};
}

}  // namespace

Status ImgOps::dumpImage(const VImage& image, const std::string& path) {
  if (!fitsBmp(image.u32PixelArrayFormat)) return dumpRaw(image, path);
  const Status status = check(image, path);
  return status.ok() ? write(path, writeBmp(image)) : status;
}

Status ImgOps::dumpRaw(const VImage& image, const std::string& path) {
  KELO_RETURN_IF_ERROR(check(image, path));
  // Images of several planes are written without gaps, those of one plane with the stride they
  // have in memory.
  const VImage layout = formatOf(image).planes > 1 ? withoutGaps(image) : image;
  // The bytes start as zero, so gaps that the copy skips don't hold stray memory.
  std::vector<uint8_t> file(fileBytes(layout));
  copyPlanes(image, inFile(layout, file.data()));
  return write(path, file);
}

Status ImgOps::loadImage(const VImage& image, const std::string& path) {
  Status status = check(image, path);
  KELO_RETURN_IF_ERROR(status);
  const FileReader file(path.c_str());
  // Tested before the size is used, and right after the attempt, because the message reads errno.
  if (!file.data) return notOpened(path);

  if (!fitsBmp(image.u32PixelArrayFormat))
    status = loadRaw(image, file, path);
  else if (!readBmp({file.data, static_cast<size_t>(file.size)}, image))
    status = Cause::kMismatch;
  // A file that is too large has been logged by loadRaw already.
  if (status == Cause::kMismatch) ALGO_LOG(Error, "%s doesn't hold img %s", path.c_str(), imageToString(image).c_str());
  return status;
}

}  // namespace oqe
