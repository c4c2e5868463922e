#include "engines/face_beauty/skin_masks.h"

#include "kelo/outline.h"

namespace kelo {
namespace {

// `flip` is 255 to invert the mask, else 0.
void copyFlipped(ConstPlane mask, uint8_t flip, Plane copy) {
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t* __restrict in = mask.row(y);
    uint8_t* __restrict out = copy.row(y);
    for (int x = 0; x < mask.width; ++x) out[x] = in[x] ^ flip;
  }
}

void binarise(Plane mask) {
  for (int y = 0; y < mask.height; ++y) {
    uint8_t* row = mask.row(y);
    for (int x = 0; x < mask.width; ++x) row[x] = row[x] ? 255 : 0;
  }
}

}  // namespace

int64_t SkinMasks::take(void* pool, const VImage& mask, int kind) {
  clear();
  VImage gray = mask;
  gray.u32PixelArrayFormat = kPixelGray;
  if (!hasPixels(gray)) return kInvalidValue;
  const int64_t result = segment_.create(pool, gray.i32Width, gray.i32Height);
  if (result != kOk) return result;
  copyFlipped(plane(gray), kind & kInverted ? 255 : 0, plane(*segment_));
  if (kind & kNumbered) binarise(plane(*segment_));
  return kOk;
}

int64_t SkinMasks::matte(void* pool, const VImage& image, const VOUTLINES& outlines) {
  constexpr int kSide = 512;
  int64_t result = matted_.create(pool, kSide, kSide);
  if (result == kOk) result = VGuideMatting(pool, &image, &outlines, matted_.get(), segment_.get());
  if (result != kOk) clear();
  return result;
}

}  // namespace kelo
