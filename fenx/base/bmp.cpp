#include "fenx/base/bmp.h"

#include <cstddef>
#include <cstring>
#include <utility>

#include "fenx/base/log.h"
#include "imagelib/base/plane.h"

using namespace kelo;

namespace oqe {
namespace {

constexpr uint16_t kMagic = 0x4D42;  // "BM"

struct __attribute__((packed)) Header {
  uint16_t magic = kMagic;
  uint32_t fileSize = 0;
  uint32_t reserved = 0;
  uint32_t dataOffset = 0;
  uint32_t infoSize = 40;
  int32_t width = 0;
  int32_t height = 0;  // positive: the bottom row comes first
  uint16_t planes = 1;
  uint16_t pixelBits = 0;
  uint32_t compression = 0;
  uint32_t dataSize = 0;
  int32_t pixelsPerMetre[2] = {};
  uint32_t colors[2] = {};
};
static_assert(sizeof(Header) == 54);
constexpr int kFileHeaderSize = offsetof(Header, infoSize);

constexpr uint32_t kBitFields = 3;  // compression of 16-bit pixels, whose masks follow the header
constexpr uint32_t kMasks[] = {0xF800, 0x07E0, 0x001F, 0};

int64_t paddedRow(const ConstPlane& pixels) { return (int64_t{pixels.width} + 3) / 4 * 4; }

// The rows of an image from the bottom up, as the file has them.
template <class Byte>
PlaneOf<Byte> rowsInFile(Byte* data, const ConstPlane& pixels) {
  const int64_t pitch = paddedRow(pixels);
  return {data + (pixels.height - 1) * pitch, pixels.width, pixels.height, -pitch};
}

// BMP files have blue first.
void swapRedAndBlue(const Plane& rgb) {
  for (int y = 0; y < rgb.height; ++y)
    for (uint8_t* pixel = rgb.row(y); pixel < rgb.row(y) + rgb.width; pixel += 3) std::swap(pixel[0], pixel[2]);
}

}  // namespace

bool fitsBmp(uint32_t format) {
  return format == kPixelBGR || format == kPixelRGB || format == kPixelGray || format == kPixelU16;
}

std::vector<uint8_t> writeBmp(const VImage& image) {
  const Plane pixels = plane(image);
  const bool deep = image.u32PixelArrayFormat == kPixelU16;

  // All but 16-bit images carry a gray palette, even where the pixels don't refer to it.
  uint32_t colors[256];
  for (uint32_t i = 0; i < 256; ++i) colors[i] = i * 0x010101;
  const size_t colorsSize = deep ? sizeof kMasks : sizeof colors;
  const int64_t dataSize = paddedRow(pixels) * pixels.height;

  Header header;
  header.dataOffset = static_cast<uint32_t>(sizeof header + colorsSize);
  header.width = image.i32Width;
  header.height = image.i32Height;
  header.pixelBits = pixelFormat(image.u32PixelArrayFormat).pixelBits;
  header.compression = deep ? kBitFields : 0;
  header.dataSize = static_cast<uint32_t>(dataSize);
  header.fileSize = header.dataOffset + header.dataSize;
  ALGO_LOG(Verbose, "bfHeader: sizeof(bfHeader) %d flag %x size %u offBits %u", kFileHeaderSize, header.magic,
           header.fileSize, header.dataOffset);
  ALGO_LOG(Verbose, "biHeader: sizeof(biHeader) %u size %u width %d height %d planes %d bitCount %d", header.infoSize,
           header.infoSize, header.width, header.height, header.planes, header.pixelBits);

  std::vector<uint8_t> file(header.dataOffset + dataSize);
  memcpy(file.data(), &header, sizeof header);
  memcpy(file.data() + sizeof header, deep ? kMasks : colors, colorsSize);
  const Plane rows = rowsInFile(file.data() + header.dataOffset, pixels);
  copyPlane(pixels, rows);
  if (image.u32PixelArrayFormat == kPixelRGB) swapRedAndBlue(rows);
  return file;
}

bool readBmp(std::span<const uint8_t> file, const VImage& image) {
  Header header;
  if (file.size() < sizeof header) return false;
  memcpy(&header, file.data(), sizeof header);
  ALGO_LOG(Verbose, "bfHeader flag %x size %u offBits %u", header.magic, header.fileSize, header.dataOffset);
  ALGO_LOG(Verbose,
           "biSize %u biWidth %d biHeight %d biPlanes %d biBitCount %d biCompression %u biSizeImage %u biXPersPerMeter "
           "%d biYPelsPerMeter %d biClrUsed %u biClrImportant %u",
           header.infoSize, header.width, header.height, header.planes, header.pixelBits, header.compression,
           header.dataSize, header.pixelsPerMetre[0], header.pixelsPerMetre[1], header.colors[0], header.colors[1]);
  if (header.magic != kMagic || header.width != image.i32Width || header.height != image.i32Height ||
      header.pixelBits != pixelFormat(image.u32PixelArrayFormat).pixelBits)
    return false;

  const Plane pixels = plane(image);
  if (header.dataOffset + paddedRow(pixels) * pixels.height > static_cast<int64_t>(file.size())) return false;
  copyPlane(rowsInFile(file.data() + header.dataOffset, pixels), pixels);
  if (image.u32PixelArrayFormat == kPixelRGB) swapRedAndBlue(pixels);
  return true;
}

}  // namespace oqe
