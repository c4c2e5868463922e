/*
 * Subtracts NV21 images sample by sample and adds such differences back. A difference has NV21's
 * layout with signed samples, either bytes that saturate or 16-bit values that hold it exactly.
 * The whole-image functions go through combineWhole, which checks formats and sizes, to
 * combineImages, which cuts the region to whole pairs and runs combinePlanes on luma and chroma;
 * the region function does its own checks and joins there. The names without _NEON or _opt forward
 * to those that have it.
 */
#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/vector_loop.h"
#include "kelo/masks.h"

using namespace kelo;

namespace {

// A plane of an image that is laid out as NV21, whatever its samples mean.
template <class T>
PlaneOf<T> samplesOf(const VImage& image, int index) {
  // Chroma has half the rows but as many samples in a row as luma, since V and U share it.
  return {reinterpret_cast<T*>(image.ppu8Plane[index]), image.i32Width, image.i32Height >> index,
          image.pi32Pitch[index]};
}

// Planes by value, so that the compiler knows the bounds to stay the same. The output may be one of the inputs.
template <class A, class B, class Out, class Combine>
void combinePlanes(PlaneOf<A> a, PlaneOf<B> b, PlaneOf<Out> out, Combine combine) {
  for (int y = 0; y < out.height; ++y) {
    const A* first = a.row(y);
    const B* second = b.row(y);
    Out* target = out.row(y);
    // A result needs just the two samples at its own x, so it may overwrite one of them.
    KELO_VECTOR_LOOP
    for (int x = 0; x < out.width; ++x) target[x] = combine(first[x], second[x]);
  }
}

// Combines whole pairs of rows and of columns from the region's top left corner on.
template <class B, class Out, class Combine>
Status combineImages(const VImage& a, const VImage& b, const VImage& out, const VRECT& region, Combine combine) {
  const int paired = a.i32Width & ~1;  // chroma doesn't reach a last odd column
  const int left = std::clamp(region.left, 0, paired), right = std::clamp(region.right, 0, paired);
  const int top = std::clamp(region.top, 0, a.i32Height), bottom = std::clamp(region.bottom, 0, a.i32Height);
  // A region from 1 to 6 is 5 wide and gives 4, columns 1 to 4.
  const int columns = (right - left) & ~1, rows = (bottom - top) & ~1;
  // Nothing to combine is a success, even for images without planes.
  if (columns <= 0 || rows <= 0) return {};
  for (const VImage* image : {&a, &b, &out}) {
    if (!image->ppu8Plane[0] || !image->ppu8Plane[1]) return Cause::kMissing;
    // Rows need to reach the end of the combined columns, not of the image.
    if (std::min(image->pi32Pitch[0], image->pi32Pitch[1]) < left + columns) return Cause::kUnsupported;
  }
  for (int i = 0; i < 2; ++i) {
    // Columns aren't halved, as a pair of chroma samples spans two of them. With top 1 and 4 rows,
    // luma uses rows 1 to 4 and chroma rows 0 and 1.
    const auto part = [&](auto samples) { return samples.part(left, top >> i, columns, rows >> i); };
    combinePlanes(part(samplesOf<uint8_t>(a, i)), part(samplesOf<B>(b, i)), part(samplesOf<Out>(out, i)), combine);
  }
  return {};
}

bool sameSize(const VImage& a, const VImage& b, const VImage& c) {
  return a.i32Width == b.i32Width && a.i32Width == c.i32Width && a.i32Height == b.i32Height &&
         a.i32Height == c.i32Height;
}

// Byte samples are accepted whatever the image's format. 16-bit ones need the 16-bit format, since
// they take twice the bytes.
template <class T>
bool canHold(const VImage& image) {
  return sizeof(T) == 1 || image.u32PixelArrayFormat == kPixelNV21_16;
}

template <class B, class Out, class Combine>
Status combineWhole(const VImage* a, const VImage* b, const VImage* out, Combine combine) {
  if (!a || !b || !out) return Cause::kMissing;
  if (a->u32PixelArrayFormat != kPixelNV21 || !canHold<B>(*b) || !canHold<Out>(*out)) return Cause::kUnsupported;
  if (!sameSize(*a, *b, *out)) return Cause::kInvalid;
  return combineImages<B, Out>(*a, *b, *out, {0, 0, a->i32Width, a->i32Height}, combine);
}

// Two bytes differ by -255 to 255, which 16 bits hold exactly.
constexpr auto kSubtract = [](int a, int b) { return static_cast<int16_t>(a - b); };
// 200 - 50 is cut from 150 to 127, and adding that to 50 gives 177, so larger steps don't lead
// back to the image.
constexpr auto kSubtractToByte = [](int a, int b) { return saturate<int8_t>(a - b); };
constexpr auto kAdd = [](int a, int b) { return saturateU8(a + b); };

}  // namespace

int64_t VImgSub_NEON(const VImage* a, const VImage* b, VImage* difference) {
  return resultOf(combineWhole<uint8_t, int8_t>(a, b, difference, kSubtractToByte));
}

int64_t VImgAdd_NEON(const VImage* image, const VImage* difference, VImage* sum) {
  return resultOf(combineWhole<int8_t, uint8_t>(image, difference, sum, kAdd));
}

int64_t VImgSub_I16_NEON(const VImage* a, const VImage* b, VImage* difference) {
  // This applies just when the first image is NV21; for another format there, combineWhole reports
  // kUnsupported.
  if (a && a->u32PixelArrayFormat == kPixelNV21 && difference && difference->u32PixelArrayFormat != kPixelNV21_16)
    return kNullArgument;  // what callers know for it
  return resultOf(combineWhole<uint8_t, int16_t>(a, b, difference, kSubtract));
}

int64_t VImgAdd_I16_NEON(const VImage* image, const VImage* difference, VImage* sum) {
  return resultOf(combineWhole<int16_t, uint8_t>(image, difference, sum, kAdd));
}

// Stricter than the whole-image subtraction: the second image must be NV21 too, and a wrong format
// gives kInvalidValue. Samples outside the region keep their old values.
int64_t VImgSub_I16_ROI_opt(const VImage* a, const VImage* b, const VRECT* region, VImage* difference) {
  if (!a || !b || !region || !difference || !a->ppu8Plane[0] || !b->ppu8Plane[0] || !difference->ppu8Plane[0])
    return kNullArgument;
  if (!sameSize(*a, *b, *difference) || a->u32PixelArrayFormat != kPixelNV21 ||
      difference->u32PixelArrayFormat != kPixelNV21_16 || b->u32PixelArrayFormat != kPixelNV21)
    return kInvalidValue;
  return resultOf(combineImages<uint8_t, int16_t>(*a, *b, *difference, *region, kSubtract));
}

int64_t VImgSub(const VImage* a, const VImage* b, VImage* difference) { return VImgSub_NEON(a, b, difference); }

int64_t VImgAdd(const VImage* image, const VImage* difference, VImage* sum) {
  return VImgAdd_NEON(image, difference, sum);
}

int64_t VImgSub_I16(const VImage* a, const VImage* b, VImage* difference) { return VImgSub_I16_NEON(a, b, difference); }

int64_t VImgAdd_I16(const VImage* image, const VImage* difference, VImage* sum) {
  return VImgAdd_I16_NEON(image, difference, sum);
}

int64_t VImgSub_I16_ROI(const VImage* a, const VImage* b, const VRECT* region, VImage* difference) {
  return VImgSub_I16_ROI_opt(a, b, region, difference);
}
