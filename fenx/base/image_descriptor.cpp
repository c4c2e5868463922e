/*
 * Converts between the image records and copies pixels from one image to another. The conversions
 * copy plane addresses, not pixels, so the result is valid only as long as its source's memory.
 * Both forms of copyImage meet in the one for VImage, which compares the images, then checks the
 * format, and only then writes.
 */
#include "fenx/base/image_descriptor.h"

#include <algorithm>
#include <iterator>

#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "imagelib/base/plane.h"
#include "imagelib/threads/parallel_copy.h"

namespace kelo {
namespace {

// Formats that are known elsewhere but not listed here, such as RGB, are refused even when both
// images match.
bool canCopy(uint32_t format) {
  switch (format) {
    case kPixelGray:
    case kPixelS32:
    case kPixelS32Alias:
    case kPixelS16:
    case kPixelU16:
    case kPixelF32:
    case kPixelNV12:
    case kPixelNV21:
    case kPixelI420:
    case kPixelYV12:
    case kPixelP010:
      return true;
    default:
      return false;
  }
}

// Strides aren't compared: images with different gaps between rows can still be copied.
bool sameSize(const VImage& a, const VImage& b) {
  return a.u32PixelArrayFormat == b.u32PixelArrayFormat && a.i32Width == b.i32Width && a.i32Height == b.i32Height;
}

}  // namespace

VImage VImageF2VImage(const VImageF& from) {
  VImage image = {from.format, from.width, from.height};
  std::copy(std::begin(from.data), std::end(from.data), image.ppu8Plane);
  std::copy(std::begin(from.stride), std::end(from.stride), image.pi32Pitch);
  return image;
}

VImageEx VImageF2VImageEx(const VImageF& from) {
  VImageEx image = {VImageF2VImage(from)};
  std::copy(std::begin(from.scanline), std::end(from.scanline), image.scanline);
  std::copy(std::begin(from.size), std::end(from.size), image.size);
  std::copy(std::begin(from.fd), std::end(from.fd), image.fd);
  return image;
}

// The color space, scanlines, sizes and descriptors have no counterpart in a VImage and come out
// as zero.
VImageF VImage2VImageF(const VImage& from) {
  VImageF image = {0, from.u32PixelArrayFormat, from.i32Width, from.i32Height};
  std::copy(std::begin(from.ppu8Plane), std::end(from.ppu8Plane), image.data);
  std::copy(std::begin(from.pi32Pitch), std::end(from.pi32Pitch), image.stride);
  return image;
}

bool getPlaneSizes(int32_t width, uint32_t code, int32_t strides[4]) {
  const PixelFormat& format = pixelFormat(code);
  if (!(format.users & kMainInterface)) return false;
  // Entries beyond the format's planes keep what the caller had in them.
  for (int i = 0; i < format.planes; ++i) strides[i] = format.rowBytes(i, width);
  return true;
}

Status copyImage(const VImageF& source, const VImageF& destination, Threads threads) {
  return copyImage(VImageF2VImage(source), VImageF2VImage(destination), threads);
}

Status copyImage(const VImage& source, const VImage& destination, Threads threads) {
  // Comes before the format check, so two unlike images give kMismatch even in a format that can't
  // be copied.
  if (!sameSize(source, destination) || !hasPixels(source) || !hasPixels(destination)) {
    FENX_LOG(Error, "invalid image!");
    FENX_LOG(Error, "srcImg %s", oqe::imageToString(source).c_str());
    FENX_LOG(Error, "dstImg %s", oqe::imageToString(destination).c_str());
    return Cause::kMismatch;
  }
  if (!canCopy(source.u32PixelArrayFormat)) {
    FENX_LOG(Error, "unsupport format: %s", pixelFormat(source.u32PixelArrayFormat).name);
    return Cause::kUnsupported;
  }
  copyPlanes(threads, source, destination);
  return {};
}

}  // namespace kelo
