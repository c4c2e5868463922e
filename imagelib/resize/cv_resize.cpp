#include "imagelib/resize/cv_resize.h"

#include <algorithm>
#include <cstdio>

#include "imagelib/base/cv_image.h"
#include "imagelib/resize/nv21_resize.h"

namespace kelo {
namespace {

// The exact-ratio kernels start at these widths; narrower images take the general path, whose values differ.
constexpr int kNarrowestReduced = 16;
constexpr int kNarrowestEnlarged = 8;
constexpr int kNarrowestNV21 = 16;

struct Rows {
  int first, end;
};

using Kernel = int32_t(void* manager, const VImage& source, const VImage& target, Rows rows);

template <class T>
PlaneOf<T> samples(const VImage& image, int channels) {
  return {reinterpret_cast<T*>(image.ppu8Plane[0]), image.i32Width * channels, image.i32Height,
          static_cast<ptrdiff_t>(image.pi32Pitch[0] / int64_t{sizeof(T)})};
}

// Exact ratios whose values differ from the general path's, or that are worth a path of their own for speed.
template <class T, int kChannels>
bool resizeExactly(void* manager, PlaneOf<const T> source, PlaneOf<T> target, Rows rows, int32_t* result) {
  constexpr bool kOneChannelOrWide = kChannels == 1 || sizeof(T) == 4;
  constexpr bool kSigned16 = std::is_same_v<T, int16_t>;
  const int narrower = std::min(source.width, target.width) / kChannels;
  *result = kCvOk;
  switch (exactRatio(source.width, source.height, target.width, target.height)) {
    case Ratio::kHalf:
      if (!kOneChannelOrWide || 2 * narrower < kNarrowestReduced) return false;
      halve<kChannels>(source, target, rows.first, rows.end);
      return true;
    case Ratio::kQuarter:
      if (!kOneChannelOrWide || 4 * narrower < kNarrowestReduced) return false;
      quarterByCentre<kChannels>(source, target, rows.first, rows.end, sizeof(T) == 2 ? 2 : 0);
      return true;
    case Ratio::kDouble:
      if (!kOneChannelOrWide || kSigned16 || narrower < kNarrowestEnlarged) return false;
      enlargeTwice<kChannels, NestedMeans>(source, target, rows.first, rows.end);
      return true;
    case Ratio::kFourfold:
      if (!kOneChannelOrWide || narrower < kNarrowestEnlarged) return false;
      *result = enlargeFourTimes<kChannels, RoundedTwice<T>>(manager, source, target, rows.first, rows.end);
      return true;
    default:
      return false;
  }
}

template <class Type, int kChannels>
int32_t resizeGeneral(void* manager, const VImage& source, const VImage& target, Rows rows) {
  using T = typename Type::Sample;
  return resizeBilinear<CentreAxis, Type, SameChannels<kChannels>>(manager, samples<const T>(source, kChannels),
                                                                   samples<T>(target, kChannels), rows.first, rows.end);
}

template <class Type, int kChannels>
int32_t resizeInterleaved(void* manager, const VImage& source, const VImage& target, Rows rows) {
  using T = typename Type::Sample;
  const PlaneOf<const T> from = samples<const T>(source, kChannels);
  const PlaneOf<T> to = samples<T>(target, kChannels);
  if (from.width == to.width && from.height == to.height) {
    copyPlane(from.rows(rows.first, rows.end), to.rows(rows.first, rows.end));
    return kCvOk;
  }
  int32_t result;
  if (resizeExactly<T, kChannels>(manager, from, to, rows, &result)) return result;
  return resizeGeneral<Type, kChannels>(manager, source, target, rows);
}

// In this format a doubled image's odd rows end in samples of the row below them.
int32_t resizeGray16(void* manager, const VImage& source, const VImage& target, Rows rows) {
  const int32_t result = resizeInterleaved<RoundedU16, 1>(manager, source, target, rows);
  const PlaneOf<const uint16_t> from = samples<const uint16_t>(source, 1);
  const PlaneOf<uint16_t> to = samples<uint16_t>(target, 1);
  if (exactRatio(from.width, from.height, to.width, to.height) != Ratio::kDouble || from.width < kNarrowestEnlarged)
    return result;
  for (int y = rows.first | 1; y < rows.end; y += 2) {
    const uint16_t* below = from.row(std::min(y / 2 + 1, from.height - 1));
    to.row(y)[0] = below[0];
    to.row(y)[to.width - 1] = below[from.width - 1];
  }
  return result;
}

int32_t resizeRgbaToBgr(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return resizeBilinear<CentreAxis, RoundedU8, RgbaToBgr>(manager, samples<const uint8_t>(source, 4),
                                                          samples<uint8_t>(target, 3), rows.first, rows.end);
}

// Picks pixels of one plane whose size is the image's >> shift.
template <class Pixel>
int32_t pickNearest(void* manager, const VImage& source, const VImage& target, int plane, int shift, Rows rows) {
  const int width = target.i32Width >> shift;
  const CvBuffer<uint16_t> columns = cvBuffer<uint16_t>(manager, width, "pickNearest");
  if (!columns) return cvAllocationFailure();
  const CentreAxis across(source.i32Width >> shift, width);
  for (int x = 0; x < width; ++x) columns[x] = static_cast<uint16_t>(across.nearest(x));
  const CentreAxis down(source.i32Height >> shift, target.i32Height >> shift);
  pickRows<Pixel>(source.ppu8Plane[plane], source.pi32Pitch[plane], target.ppu8Plane[plane], target.pi32Pitch[plane],
                  columns.get(), width, rows.first, rows.end, [&](int y) { return down.nearest(y); });
  return kCvOk;
}

template <class Pixel>
int32_t pickPlane(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return pickNearest<Pixel>(manager, source, target, 0, 0, rows);
}

template <class Pair>
int32_t pickChroma(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return pickNearest<Pair>(manager, source, target, 1, 1, {rows.first / 2, rows.end / 2});
}

int32_t pickNV21(void* manager, const VImage& source, const VImage& target, Rows rows) {
  const int32_t result = pickPlane<uint8_t>(manager, source, target, rows);
  return result == kCvOk ? pickChroma<BytePair>(manager, source, target, rows) : result;
}

int32_t resizeNV21(void* manager, const VImage& source, const VImage& target, Rows rows) {
  int32_t result = kCvOk;
  if (std::min(source.i32Width, target.i32Width) >= kNarrowestNV21) {
    if (resizeNV21Exactly(manager, source, target, rows.first, rows.end, &result)) return result;
    if (exactRatio(source.i32Width, source.i32Height, target.i32Width, target.i32Height) == Ratio::kQuarter) {
      quarterByCentre<1, uint8_t>(plane(source, 0), plane(target, 0), rows.first, rows.end, 0);
      quarterByCentre<2, uint8_t>(plane(source, 1), plane(target, 1), rows.first / 2, rows.end / 2, 0);
      return result;
    }
  }
  result = resizeGeneral<RoundedU8, 1>(manager, source, target, rows);
  return result == kCvOk ? pickChroma<BytePair>(manager, source, target, rows) : result;
}

int32_t resizeP010(void* manager, const VImage& source, const VImage& target, Rows rows) {
  const int32_t result = resizeGeneral<RoundedU16, 1>(manager, source, target, rows);
  return result == kCvOk ? pickChroma<WordPair>(manager, source, target, rows) : result;
}

Kernel* bilinearKernel(uint32_t format) {
  switch (format) {
    case kPixelBGR:
    case kPixelRGB:
      return resizeInterleaved<RoundedU8, 3>;
    case kPixelBGRA:
    case kPixelARGB:
    case kPixelRGBA:
      return resizeInterleaved<RoundedU8, 4>;
    case kPixelGray:
      return resizeInterleaved<RoundedU8, 1>;
    case kPixelNV12:
    case kPixelNV21:
      return resizeNV21;
    case kPixelS32:
      return resizeInterleaved<RoundedS32, 1>;
    case 38:
      return resizeInterleaved<RoundedS32, 3>;
    case 39:
      return resizeInterleaved<RoundedS32, 4>;
    case kPixelS16:
      return resizeInterleaved<RoundedS16, 1>;
    case kPixelS32Alias:
      return resizeInterleaved<RoundedU32, 1>;
    case kPixelU16:
      return resizeGray16;
    case 52:
    case 53:
    case 16387:
      return resizeInterleaved<RoundedU16, 4>;
    case 54:
    case 55:
      return resizeInterleaved<RoundedU16, 3>;
    case kPixelP010:
    case kPixelP016:
      return resizeP010;
    default:
      return nullptr;
  }
}

bool hasGrayPlane(uint32_t format) { return format >= kPixelNV12 && format <= kPixelYV12; }

// Gray stands for the luma plane of a YUV image.
Kernel* conversionKernel(uint32_t from, uint32_t to) {
  if ((from == kPixelGray && hasGrayPlane(to)) || (hasGrayPlane(from) && to == kPixelGray))
    return resizeInterleaved<RoundedU8, 1>;
  if (from == kPixelRGBA && to == kPixelBGR) return resizeRgbaToBgr;
  puts("unsupported mode");
  return nullptr;
}

Kernel* nearestKernel(uint32_t format) {
  switch (format) {
    case kPixelGray:
      return pickPlane<uint8_t>;
    case kPixelNV12:
    case kPixelNV21:
      return pickNV21;
    case kPixelS16:
    case kPixelU16:
    case 41:
      return pickPlane<uint16_t>;
    default:
      return nullptr;
  }
}

int32_t check(const ozkImage* source, const ozkImage* target, Rows rows) {
  if (!source || !target) return kCvInvalid;
  if (ozkImageCheck(source) != kCvOk) return cvFailure(kCvInvalid);
  if (ozkImageCheck(target) != kCvOk) return cvFailure(kCvInvalid);
  return ozkCheckRowRange(target->i32Height, rows.first, rows.end) == kCvOk ? int32_t{kCvOk} : cvFailure(kCvInvalid);
}

}  // namespace

int32_t ozkResizeBilinearRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager) {
  const int32_t checked = check(source, target, {firstRow, endRow});
  if (checked != kCvOk) return checked;
  const uint32_t from = source->u32PixelArrayFormat, to = target->u32PixelArrayFormat;
  Kernel* kernel = from == to ? bilinearKernel(from) : conversionKernel(from, to);
  return kernel ? kernel(manager, *source, *target, {firstRow, endRow}) : int32_t{kCvUnsupported};
}

int32_t ozkResizeNearestRange(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager) {
  const int32_t checked = check(source, target, {firstRow, endRow});
  if (checked != kCvOk) return checked;
  if (source->u32PixelArrayFormat != target->u32PixelArrayFormat) return kCvInvalid;
  Kernel* kernel = nearestKernel(source->u32PixelArrayFormat);
  return kernel ? kernel(manager, *source, *target, {firstRow, endRow}) : int32_t{kCvUnsupported};
}

}  // namespace kelo

int32_t keloResizeBilinear(const ozkImage* source, ozkImage* target, void* memoryManager) {
  return kelo::ozkResizeBilinearRange(source, target, 0, target ? target->i32Height : 0, memoryManager);
}

int32_t keloResizeNearest(const ozkImage* source, ozkImage* target, void* memoryManager) {
  return kelo::ozkResizeNearestRange(source, target, 0, target ? target->i32Height : 0, memoryManager);
}
