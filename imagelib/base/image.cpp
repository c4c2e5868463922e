/*
 * Creates, copies, fills and releases images whose planes are separate blocks of a pool, and makes
 * views that share the planes of another image. The format table decides how many planes there are
 * and how their rows are laid out. Formats outside this library's layouts get a record without
 * planes. Images from VImgCreate go back through VImgRelease with the same pool, while views own
 * nothing and must not be released.
 */
#include "imagelib/base/image.h"

#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/memory_pool.h"
#include "imagelib/base/plane.h"
#include "kelo/image.h"

namespace kelo {
namespace {

// Vector code may read this far past the last row.
constexpr int64_t kSlack = 128;

constexpr int64_t roundUp(int64_t value, int64_t multiple) { return (value + multiple - 1) / multiple * multiple; }

bool hasLayout(const PixelFormat& format) { return format.users & kImageLibrary; }

// In bytes, save for kPixelNV21_16. A BGR row of 101 pixels has 303 bytes and gets a pitch of 304;
// kPixelYUV444 rounds 101 up to 104, a multiple of 8.
int64_t createdPitch(const PixelFormat& format, int plane, int64_t width) {
  if (format.code == kPixelNV21_16) return roundUp(width, 4);  // counts samples
  return roundUp(format.rowBytes(plane, static_cast<int>(width)), format.code == kPixelYUV444 ? 8 : 4);
}

// 4:2:0 chroma planes take half the bytes of full ones, which covers an odd last row.
int64_t createdBytes(const PixelFormat& format, int plane, int64_t pitch, int64_t height) {
  const bool slack = format.pixelBits == 8 && format.code != kPixelYUV444;
  const int64_t sampleBytes = format.code == kPixelNV21_16 ? 2 : 1;
  // The shift applies to the whole product, not to the height. For kPixelNV21_16 at 10 x 6 the
  // pitch is 12 samples, so the first plane takes 12 * 6 * 2 = 144 bytes before any slack.
  return (pitch * height * sampleBytes >> (plane ? format.chromaRowsShift : 0)) + (slack ? kSlack : 0);
}

// A format that this library doesn't lay out keeps its planes and only changes its size.
VImage view(const VImage& image, int x, int y, int width, int height) {
  const bool moves = hasLayout(pixelFormat(image.u32PixelArrayFormat));
  return imagePart(image, moves ? x : 0, moves ? y : 0, width, height);
}

}  // namespace

// Overwrites the record without freeing what it held, so an image in use must be released first.
Status createImage(void* pool, VImage* image, int64_t width, int64_t height, int64_t code) {
  *image = {};
  if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX) return Cause::kMissing;
  image->u32PixelArrayFormat = static_cast<uint32_t>(code);
  image->i32Width = static_cast<int32_t>(width);
  image->i32Height = static_cast<int32_t>(height);

  const PixelFormat& format = pixelFormat(image->u32PixelArrayFormat);
  // Success without planes: the record has only its format and size.
  if (!hasLayout(format)) return {};
  const bool paired = format.planes == 2;
  // Two-plane formats need even sides, as their chroma samples come in pairs; formats with three
  // planes accept 101 x 11.
  if (paired && (width % 2 || height % 2)) return Cause::kMissing;

  for (int i = 0; i < format.planes; ++i) {
    const int64_t pitch = createdPitch(format, i, width);
    const int64_t bytes = createdBytes(format, i, pitch, height);
    // Limited so that the cast can't wrap to a small pitch. The allocation below still asks for
    // the full 64-bit size.
    image->pi32Pitch[i] = static_cast<int32_t>(std::min<int64_t>(pitch, INT32_MAX));
    image->ppu8Plane[i] = static_cast<uint8_t*>(poolAlloc(pool, bytes, "VImgCreate"));
    // Planes made before the failure stay in the record, so the caller must still release it.
    if (!image->ppu8Plane[i]) return imageLog.allocationFailure(bytes);
  }
  return {};
}

Status copyPixels(const VImage& source, const VImage& target) {
  if (source.i32Width != target.i32Width || source.i32Height != target.i32Height) return Cause::kInvalid;
  if (source.u32PixelArrayFormat != target.u32PixelArrayFormat) return Cause::kUnsupported;
  // Comes before the checks of format and pixels: an image copied onto itself succeeds in any
  // format, and so do two records that both lack a first plane.
  if (source.ppu8Plane[0] == target.ppu8Plane[0]) return {};

  const PixelFormat& format = pixelFormat(source.u32PixelArrayFormat);
  if (!hasLayout(format) || format.code == kPixelS32 || format.code == kPixelNV21_16) return Cause::kUnsupported;
  if (!hasPixels(source) || !hasPixels(target)) return Cause::kMissing;
  copyPlanes(source, target);
  return {};
}

}  // namespace kelo

using namespace kelo;

int64_t VImgCreate(void* pool, VImage* image, int64_t width, int64_t height, int64_t format) {
  return resultOf(createImage(pool, image, width, height, format));
}

int64_t VImgRelease(void* pool, VImage* image) {
  if (!image) return kOk;
  // Skips null planes, so it also serves images whose creation failed halfway. The record is
  // emptied afterwards, which makes a second release harmless.
  for (uint8_t* plane : image->ppu8Plane)
    if (plane) poolFree(pool, plane);
  *image = {};
  return kOk;
}

int64_t VImgCpy(const VImage* source, VImage* destination) { return resultOf(copyPixels(*source, *destination)); }

int64_t VImgSet(VImage* image, int32_t value) {
  switch (image->u32PixelArrayFormat) {
    case kPixelBGR:
    case kPixelRGB:
    case kPixelBGRA:
    case kPixelNV12:
    case kPixelNV21:
    case kPixelNV21_16:
      for (int i = 0; i < pixelFormat(image->u32PixelArrayFormat).planes; ++i)
        fillPlane(plane(*image, i), static_cast<uint8_t>(value));
      return kOk;
    default:
      return kFormatMismatch;
  }
}

VImage VImgCrop(const VImage* image, const VRECT* rect) {
  // The right and bottom edges are exclusive: {2, 4, 10, 12} gives 8 x 8 pixels.
  return view(*image, rect->left, rect->top, rect->right - rect->left, rect->bottom - rect->top);
}

VImage VImgOffset(const VImage* image, int64_t x, int64_t y) {
  const int left = static_cast<int>(x), top = static_cast<int>(y);
  // The view reaches to the image's far corner: from row 4 of 30, 26 rows remain.
  return view(*image, left, top, image->i32Width - left, image->i32Height - top);
}
