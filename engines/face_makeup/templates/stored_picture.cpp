#include "engines/face_makeup/templates/stored_picture.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>

#include "imagelib/base/image.h"
#include "imagelib/base/plane.h"

namespace {

thread_local bool hasNoMemory = false;  // since the last picture was begun

void* resizePicture(void* memory, size_t size) {
  constexpr size_t kMostBytes =
      64 << 20;  // no picture that is served needs more, whatever a damaged one claims to hold
  if (size > kMostBytes) return nullptr;
  // A JPEG file may name tables that it doesn't bring; the decoder then takes what lies in its memory.
  void* resized = memory ? realloc(memory, size) : calloc(1, size);
  hasNoMemory |= !resized;
  return resized;
}

}  // namespace

#define STBI_MALLOC(size) resizePicture(nullptr, size)
#define STBI_REALLOC(memory, size) resizePicture(memory, size)
#define STBI_FREE(memory) free(memory)
#define STBI_MAX_DIMENSIONS 4096
#define STBI_ONLY_PNG
#define STBI_ONLY_HDR
#define STBI_ONLY_JPEG
#define STBI_ONLY_BMP
#define STBI_NO_STDIO
#define STB_IMAGE_STATIC
#define STB_IMAGE_IMPLEMENTATION
#include <stb/stb_image.h>

namespace kelo {
namespace {

struct Free {
  void operator()(void* memory) const { free(memory); }
};

Status failure() { return hasNoMemory ? Cause::kNoMemory : Cause::kFailed; }

}  // namespace

Status readFile(const char* path, std::vector<uint8_t>& bytes) {
  constexpr uintmax_t kMostFileBytes = 1 << 29;
  std::error_code failed;
  const uintmax_t size = std::filesystem::file_size(path, failed);
  if (failed || size > kMostFileBytes) return Cause::kFailed;
  bytes.resize(size);
  std::ifstream file(path, std::ios::binary);
  file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size));
  return file ? Cause::kNone : Cause::kFailed;
}

PictureSize canvasOf(const MakeupTemplate& templ) {
  constexpr PictureSize kSmall = {400, 560}, kLarge = {1200, 1680};
  switch (templ.iType) {
    case kMakeupEyebrow:
    case kMakeupBlush:
    case kMakeupFaceshadow:
      return kSmall;
    case kMakeupLipColor:
      return templ.iIsBigSizeTemplate ? kLarge : kSmall;
    default:
      return kLarge;
  }
}

Status readPng(std::span<const uint8_t> file, const VImage& image) {
  const PictureSize size = sizeOfPng(file);
  if (size.width != image.i32Width || size.height != image.i32Height) return Cause::kFailed;
  // Else the decoder would take it for another kind of picture.
  if (!std::ranges::equal(file.first(kPngSignature.size()), kPngSignature)) return Cause::kFailed;
  hasNoMemory = false;
  int width, height, channels;
  const std::unique_ptr<uint8_t, Free> pixels(
      stbi_load_from_memory(file.data(), static_cast<int>(file.size()), &width, &height, &channels, STBI_rgb_alpha));
  if (!pixels) return failure();
  const uint8_t* rgba = pixels.get();
  for (int y = 0; y < height; ++y) {
    uint8_t* bgra = plane(image).row(y);
    for (int x = 0; x < width; ++x, rgba += 4, bgra += 4) {
      bgra[0] = rgba[2];
      bgra[1] = rgba[1];
      bgra[2] = rgba[0];
      bgra[3] = rgba[3];
    }
  }
  return {};
}

Status loadPng(const char* path, int mostWidth, int mostHeight, VImage& image) {
  std::vector<uint8_t> file;
  KELO_RETURN_IF_ERROR(readFile(path, file));
  const auto [width, height] = sizeOfPng(file);
  if (width < 1 || width > mostWidth || height > mostHeight) return Cause::kFailed;
  KELO_RETURN_IF_ERROR(createImage(nullptr, &image, width, height, kPixelBGRA));
  const Status status = readPng(file, image);
  if (!status.ok()) VImgRelease(nullptr, &image);
  return status;
}

Status readLightMap(const char* path, int mostWidth, int mostHeight, MakeupFloatImage& map) {
  std::vector<uint8_t> bytes;
  KELO_RETURN_IF_ERROR(readFile(path, bytes));
  // Where a file ends early, the decoder would read zeros for ever; these make it give up.
  bytes.resize(bytes.size() + 64, 0xFF);
  constexpr uint8_t kJpegStart = 0xFF;
  if (bytes[0] == kJpegStart && sizeOfJpeg(bytes).width == 0) return Cause::kFailed;
  const int size = static_cast<int>(bytes.size());
  int width, height, channels;
  hasNoMemory = false;
  // What follows the header is read only when that suits.
  if (!stbi_info_from_memory(bytes.data(), size, &width, &height, &channels) || hasNoMemory) return failure();
  if (width < 1 || width > mostWidth || height < 1 || height > mostHeight || channels != 3) return Cause::kFailed;
  float* values = stbi_loadf_from_memory(bytes.data(), size, &width, &height, &channels, 0);
  if (!values) return failure();
  map = {channels, width, height, values};
  return {};
}

}  // namespace kelo
