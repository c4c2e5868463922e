#include "tools/picture.h"

#include <png.h>
#include <turbojpeg.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <vector>

namespace kelo {
namespace {

constexpr uintmax_t kMostFileBytes = 256 << 20;
constexpr int64_t kMostPixels = 200'000'000;  // the largest phone sensors

std::vector<uint8_t> readFile(const std::string& path) {
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error) throw std::runtime_error(error.message());
  if (size > kMostFileBytes) throw std::runtime_error("the file is too large");
  std::vector<uint8_t> bytes(size);
  std::ifstream file(path, std::ios::binary);
  if (!file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size)))
    throw std::runtime_error("can't be read");
  return bytes;
}

OwnedImage decodePng(const std::vector<uint8_t>& bytes) {
  png_image png = {.version = PNG_IMAGE_VERSION};
  const std::unique_ptr<png_image, decltype(&png_image_free)> cleanUp(&png, png_image_free);
  if (!png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) throw std::runtime_error(png.message);
  png.format = PNG_FORMAT_RGB;
  OwnedImage picture = createRgb(png.width, png.height);
  constexpr png_color kBehindTransparency = {255, 255, 255};
  if (!png_image_finish_read(&png, &kBehindTransparency, picture->ppu8Plane[0], picture->pi32Pitch[0], nullptr))
    throw std::runtime_error(png.message);
  return picture;
}

OwnedImage decodeJpeg(const std::vector<uint8_t>& bytes) {
  const std::unique_ptr<void, decltype(&tjDestroy)> decoder(tjInitDecompress(), tjDestroy);
  const auto check = [&](int result) {
    if (result != 0) throw std::runtime_error(tjGetErrorStr2(decoder.get()));
  };
  int width = 0, height = 0, subsampling = 0, colorspace = 0;
  check(tjDecompressHeader3(decoder.get(), bytes.data(), bytes.size(), &width, &height, &subsampling, &colorspace));
  OwnedImage picture = createRgb(width, height);
  check(tjDecompress2(decoder.get(), bytes.data(), bytes.size(), picture->ppu8Plane[0], width, picture->pi32Pitch[0],
                      height, TJPF_RGB, TJFLAG_STOPONWARNING | TJFLAG_LIMITSCANS));
  return picture;
}

OwnedImage decode(const std::vector<uint8_t>& bytes) {
  if (bytes.size() >= 8 && png_sig_cmp(bytes.data(), 0, 8) == 0) return decodePng(bytes);
  if (bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] == 0xD8) return decodeJpeg(bytes);
  throw std::runtime_error("neither a PNG nor a JPEG file");
}

}  // namespace

OwnedImage createRgb(int64_t width, int64_t height) {
  if (width < 1 || height < 1 || width * height > kMostPixels)
    throw std::runtime_error("the picture is too large: " + std::to_string(width) + " x " + std::to_string(height));
  OwnedImage picture;
  if (!picture.create(nullptr, width, height, kPixelRGB).ok()) throw std::runtime_error("out of memory");
  return picture;
}

OwnedImage readPicture(const std::string& path) {
  try {
    return decode(readFile(path));
  } catch (const std::exception& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

void writePng(const std::string& path, const VImage& rgb) {
  png_image png = {.version = PNG_IMAGE_VERSION,
                   .width = static_cast<png_uint_32>(rgb.i32Width),
                   .height = static_cast<png_uint_32>(rgb.i32Height),
                   .format = PNG_FORMAT_RGB,
                   .flags = PNG_IMAGE_FLAG_FAST};
  if (!png_image_write_to_file(&png, path.c_str(), 0, rgb.ppu8Plane[0], rgb.pi32Pitch[0], nullptr))
    throw std::runtime_error(path + ": " + png.message);
}

}  // namespace kelo
