/*
 * Reads PNG and JPEG files as RGB pictures, turns a picture into an NV21 frame and writes PNG
 * files. Reading checks the file's length, its first bytes and the size in its header before it
 * decodes, and JPEG pictures are then turned as their EXIF orientation says. Inner functions throw
 * the bare reason, to which readPicture adds the path. createRgb limits the pixels of all pictures
 * made here, except the frames.
 */
#include "tools/picture.h"

#include <png.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

#include "imagelib/base/picture_file.h"
#include "kelo/color.h"
#include "testing/new_image.h"
#include "tools/exif.h"

namespace kelo {
namespace {

constexpr uintmax_t kMostFileBytes = 256 << 20;
constexpr int64_t kMostPixels = 200'000'000;  // the largest phone sensors

std::vector<uint8_t> readFile(const std::string& path) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error) throw std::runtime_error(error.message());
  // Checked before the buffer is allocated.
  if (size > kMostFileBytes) throw std::runtime_error("the file is too large");
  std::vector<uint8_t> bytes(size);
  std::ifstream file(path, std::ios::binary);
  // Asks for exactly the size found above, so a file that has become shorter in between counts as
  // an error.
  if (!file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size)))
    throw std::runtime_error("can't be read");
  return bytes;
}

OwnedImage decodePng(const std::vector<uint8_t>& bytes) {
  png_image png = {.version = PNG_IMAGE_VERSION};
  // Frees what libpng holds on each way out, also when an exception is thrown.
  const std::unique_ptr<png_image, decltype(&png_image_free)> cleanUp(&png, png_image_free);
  if (!png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) throw std::runtime_error(png.message);
  // Set between the two calls: the first reads the header and fills in the file's own format, the
  // second converts to the one that stands here.
  png.format = PNG_FORMAT_RGB;
  png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // where the file says nothing about its colours
  OwnedImage picture = createRgb(png.width, png.height);
  // RGB has no alpha, so transparent parts are laid over white.
  constexpr png_color kBehindTransparency = {255, 255, 255};
  if (!png_image_finish_read(&png, &kBehindTransparency, picture->ppu8Plane[0], picture->pi32Pitch[0], nullptr))
    throw std::runtime_error(png.message);
  return picture;
}

// The picture as it is to be seen. Orientations from 5 on swap rows and columns.
OwnedImage turned(OwnedImage stored, int orientation) {
  // Bit n answers for orientation n: rows run back for 3, 4, 6 and 7, columns for 2, 3, 7 and 8.
  constexpr uint32_t kRowsRunBack = 1 << 3 | 1 << 4 | 1 << 6 | 1 << 7;
  constexpr uint32_t kColumnsRunBack = 1 << 2 | 1 << 3 | 1 << 7 | 1 << 8;
  if (orientation == 1) return stored;
  const bool swaps = orientation >= 5;
  const Plane from = plane(*stored);
  const uint8_t* corner = from.data;
  // Steps in bytes to the next pixel and to the next row of the stored picture. With a start
  // corner and these two steps one loop serves all orientations.
  ptrdiff_t right = 3, down = from.pitch;
  if (kColumnsRunBack >> orientation & 1) {
    corner += (stored->i32Width - 1) * right;
    right = -right;
  }
  if (kRowsRunBack >> orientation & 1) {
    corner += (stored->i32Height - 1) * down;
    down = -down;
  }
  // Comes after the reversals, which are about the stored directions. For orientation 6 the start
  // is the last stored row, a step right goes one row up and a step down goes one pixel right: a
  // quarter turn clockwise.
  if (swaps) std::swap(right, down);
  OwnedImage picture =
      createRgb(swaps ? stored->i32Height : stored->i32Width, swaps ? stored->i32Width : stored->i32Height);
  for (int y = 0; y < picture->i32Height; ++y) {
    const uint8_t* pixel = corner + y * down;
    uint8_t* out = plane(*picture).row(y);
    for (int x = 0; x < picture->i32Width; ++x, pixel += right, out += 3) std::copy_n(pixel, 3, out);
  }
  return picture;
}

OwnedImage decodeJpeg(const std::vector<uint8_t>& bytes, PictureSize size) {
  const std::unique_ptr<void, decltype(&tjDestroy)> decoder(tjInitDecompress(), tjDestroy);
  OwnedImage picture = createRgb(size.width, size.height);
  // Warnings count as errors, so a damaged file isn't taken for a picture with grey parts. The
  // limit on scans bounds the time that a progressive file can take.
  if (tjDecompress2(decoder.get(), bytes.data(), bytes.size(), picture->ppu8Plane[0], size.width, picture->pi32Pitch[0],
                    size.height, TJPF_RGB, TJFLAG_STOPONWARNING | TJFLAG_LIMITSCANS) != 0)
    throw std::runtime_error(tjGetErrorStr2(decoder.get()));
  return turned(std::move(picture), exifOrientation(bytes));
}

OwnedImage decode(const std::vector<uint8_t>& bytes) {
  // The length is checked first, so that short files aren't read past their end.
  const bool isPng = bytes.size() >= 8 && png_sig_cmp(bytes.data(), 0, 8) == 0;
  const bool isJpeg = bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] == 0xD8;
  if (!isPng && !isJpeg)
    throw std::runtime_error(bytes.empty() ? "the file is empty" : "neither a PNG nor a JPEG file");
  const PictureSize size = isPng ? sizeOfPng(bytes) : sizeOfJpeg(bytes);
  // A width of 0 means that no size was found in the header.
  if (size.width == 0) throw std::runtime_error("damaged, or the file ends before the picture begins");
  return isPng ? decodePng(bytes) : decodeJpeg(bytes, size);
}

// The path is the one that an error names.
void encodePng(const std::string& path, const std::filesystem::path& place, const VImage& rgb) {
  const auto fail = [&](const char* reason) { throw std::runtime_error(path + ": " + reason); };
  std::unique_ptr<FILE, decltype(&fclose)> file(fopen(place.c_str(), "wb"), fclose);
  if (!file) fail(strerror(errno));
  png_image png = {.version = PNG_IMAGE_VERSION,
                   .width = static_cast<png_uint_32>(rgb.i32Width),
                   .height = static_cast<png_uint_32>(rgb.i32Height),
                   .format = PNG_FORMAT_RGB,
                   .flags = PNG_IMAGE_FLAG_FAST};
  if (!png_image_write_to_stdio(&png, file.get(), 0, rgb.ppu8Plane[0], rgb.pi32Pitch[0], nullptr)) fail(png.message);
  // Closed by hand, because buffered bytes may fail to be written as late as here. The release
  // keeps the owner from closing the file again.
  if (fclose(file.release()) != 0) fail(strerror(errno));
}

}  // namespace

OwnedImage createRgb(int64_t width, int64_t height) {
  // In 64 bits, so that the product of large sides from a header doesn't overflow. 20000 x 10000
  // is just allowed.
  if (width * height > kMostPixels)
    throw std::runtime_error("the picture is too large: " + std::to_string(width) + " x " + std::to_string(height));
  OwnedImage picture;
  if (!picture.create(nullptr, width, height, kPixelRGB).ok()) throw std::runtime_error("out of memory");
  return picture;
}

OwnedImage readPicture(const std::string& path) {
  try {
    OwnedImage picture = decode(readFile(path));
    // NV21 needs at least 2 x 2 pixels, so nothing would be left of such a picture in frameOf.
    if (picture->i32Width < 2 || picture->i32Height < 2) throw std::runtime_error("too small: one row or column");
    return picture;
  } catch (const std::exception& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

OwnedImage frameOf(const VImage& rgb) {
  const VImage pixels = evenPart(rgb);
  OwnedImage frame = testing::newImage(pixels.i32Width, pixels.i32Height, kPixelNV21);
  VImgFmtTransfer(&pixels, frame.get());
  return frame;
}

void writePng(const std::string& path, const VImage& rgb) {
  namespace fs = std::filesystem;
  std::error_code error;
  if (const fs::file_status old = fs::status(path, error); fs::exists(old) && !fs::is_regular_file(old)) {
    // Written directly, since a rename would put a regular file in its place.
    encodePng(path, path, rgb);  // a device or a pipe
    return;
  }
  // Follows links, so that the file behind a link is replaced and the link stays. For a file that
  // doesn't exist yet this fails, and the path is used as it is.
  const fs::path linked = fs::canonical(path, error), target = error ? fs::path(path) : linked;
  // An old file stays until the new one is whole.
  const fs::path beside = target.string() + "." + std::to_string(getpid());
  try {
    encodePng(path, beside, rgb);
    fs::rename(beside, target);
  } catch (...) {
    // Takes an error code instead of throwing, so that the first error is the one the caller gets.
    fs::remove(beside, error);
    throw;
  }
}

}  // namespace kelo
