/*
 * Resizes images, whole or by ranges of target rows, by blending or by picking the nearest pixel.
 * An entry point checks both images and the range, chooses a kernel by pixel format and runs it.
 * Most blending kernels try shortcuts for particular sizes before falling back to the general
 * bilinear path. Kernels receive the full images along with the range, so ratios and source
 * positions do not depend on how the rows are split.
 */
#include "imagelib/resize/cv_resize.h"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "imagelib/base/cv_image.h"
#include "imagelib/base/cv_log.h"
#include "imagelib/resize/nv21_resize.h"

namespace kelo {
namespace {

// The exact-ratio kernels start at these widths; narrower images take the general path, whose values differ.
constexpr int kNarrowestReduced = 16;
constexpr int kNarrowestEnlarged = 8;
constexpr int kNarrowestNV21 = 16;

// Half-open, and counted in rows of the first plane; resizePairs halves both bounds for chroma.
struct Rows {
  int first, end;
};

using Kernel = Status(void* manager, const VImage& source, const VImage& target, Rows rows);

// The width counts samples, so 30 pixels of three channels make 90. The pitch changes from bytes
// to elements, 128 bytes being 64 samples of 16 bits; the signed divisor keeps the division
// signed.
template <class T>
PlaneOf<T> samples(const VImage& image, int channels) {
  return {reinterpret_cast<T*>(image.ppu8Plane[0]), image.i32Width * channels, image.i32Height,
          static_cast<ptrdiff_t>(image.pi32Pitch[0] / int64_t{sizeof(T)})};
}

// Exact ratios whose values differ from the general path's, or that are worth a path of their own for speed. Nothing
// for all other sizes.
template <class T, int kChannels>
std::optional<Status> resizeExactly(void* manager, PlaneOf<const T> source, PlaneOf<T> target, Rows rows) {
  // Samples of 8 or 16 bits in several channels get an empty result at every ratio, which sends
  // the caller to the general path.
  constexpr bool kOneChannelOrWide = kChannels == 1 || sizeof(T) == 4;
  constexpr bool kSigned16 = std::is_same_v<T, int16_t>;
  // Counts pixels, not samples, as the width limits below do.
  const int narrower = std::min(source.width, target.width) / kChannels;
  switch (exactRatio(source.width, source.height, target.width, target.height)) {
    case Ratio::kHalf:
      // Twice the target width is the source width: a source of 16 pixels is halved here, one of
      // 14 is not.
      if (!kOneChannelOrWide || 2 * narrower < kNarrowestReduced) return {};
      halve<kChannels>(source, target, rows.first, rows.end);
      return Status();
    case Ratio::kQuarter:
      if (!kOneChannelOrWide || 4 * narrower < kNarrowestReduced) return {};
      // Only 16-bit samples round. A centre sum of 7 gives (7 + 2) >> 2 = 2 with the bias and 7 >>
      // 2 = 1 without.
      quarterByCentre<kChannels>(source, target, rows.first, rows.end, sizeof(T) == 2 ? 2 : 0);
      return Status();
    case Ratio::kDouble:
      // Signed 16-bit samples are left out of doubling alone; the other three ratios still serve
      // them.
      if (!kOneChannelOrWide || kSigned16 || narrower < kNarrowestEnlarged) return {};
      enlargeTwice<kChannels, NestedMeans>(source, target, rows.first, rows.end);
      return Status();
    case Ratio::kFourfold:
      if (!kOneChannelOrWide || narrower < kNarrowestEnlarged) return {};
      return enlargeFourTimes<kChannels, RoundedTwice<T>>(manager, source, target, rows.first, rows.end);
    default:
      return {};
  }
}

// Takes no shortcut, not even a copy at equal sizes, so conversionKernel can also use it directly
// where the exact ratios must not apply.
template <class Type, int kChannels>
Status resizeGeneral(void* manager, const VImage& source, const VImage& target, Rows rows) {
  using T = typename Type::Sample;
  return resizeBilinear<CentreAxis, Type, SameChannels<kChannels>>(manager, samples<const T>(source, kChannels),
                                                                   samples<T>(target, kChannels), rows.first, rows.end);
}

template <class Type, int kChannels>
Status resizeInterleaved(void* manager, const VImage& source, const VImage& target, Rows rows) {
  using T = typename Type::Sample;
  const PlaneOf<const T> from = samples<const T>(source, kChannels);
  const PlaneOf<T> to = samples<T>(target, kChannels);
  // Both widths were multiplied by the same channel count, so comparing samples compares pixels.
  // Only the requested rows are copied.
  if (from.width == to.width && from.height == to.height) {
    copyPlane(from.rows(rows.first, rows.end), to.rows(rows.first, rows.end));
    return {};
  }
  // An empty optional means that no exact path applies. A failed allocation in the fourfold path
  // comes back as a filled one and is returned, not retried by the general path.
  if (const auto exactly = resizeExactly<T, kChannels>(manager, from, to, rows)) return *exactly;
  return resizeGeneral<Type, kChannels>(manager, source, target, rows);
}

// In this format a doubled image's odd rows end in samples of the row below them.
Status resizeGray16(void* manager, const VImage& source, const VImage& target, Rows rows) {
  // The whole range is filled first, because the loop below overwrites edge samples that
  // enlargeTwice has copied from the nearer row.
  const Status status = resizeInterleaved<RoundedU16, 1>(manager, source, target, rows);
  const PlaneOf<const uint16_t> from = samples<const uint16_t>(source, 1);
  const PlaneOf<uint16_t> to = samples<uint16_t>(target, 1);
  // Matches the conditions under which resizeExactly doubles this format; narrower images keep the
  // edges of the general path.
  if (exactRatio(from.width, from.height, to.width, to.height) != Ratio::kDouble || from.width < kNarrowestEnlarged)
    return status;
  // Setting the lowest bit finds the first odd row in the range: 4 becomes 5, and 5 stays. Row 5
  // has source row 2 as its nearer one and takes its edges from row 3; the last row is clamped to
  // the last source row.
  for (int y = rows.first | 1; y < rows.end; y += 2) {
    const uint16_t* below = from.row(std::min(y / 2 + 1, from.height - 1));
    to.row(y)[0] = below[0];
    to.row(y)[to.width - 1] = below[from.width - 1];
  }
  return status;
}

// The planes differ in samples per pixel, four against three. No exact ratio is tried here, so
// even a half or a double goes through the general blend.
Status resizeRgbaToBgr(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return resizeBilinear<CentreAxis, RoundedU8, RgbaToBgr>(manager, samples<const uint8_t>(source, 4),
                                                          samples<uint8_t>(target, 3), rows.first, rows.end);
}

// Element has the size of a whole pixel, so that picking moves each pixel in one piece.
template <class Element>
Status pickPlane(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return pickNearest<Element>(manager, pixelPlane(source, 0, 0), pixelPlane(target, 0, 0), rows.first, rows.end);
}

template <class Pair>
NearestPicker<Pair> chromaPicker(void* manager, const VImage& source, const VImage& target) {
  return {manager, pixelPlane(source, 1, 1), pixelPlane(target, 1, 1)};
}

// Luma bytes and chroma pairs are picked over the same range of rows; a pair moves as one element,
// which keeps its two bytes together.
Status pickPairs(void* manager, const VImage& source, const VImage& target, Rows rows) {
  return fillBoth(NearestPicker<uint8_t>(manager, pixelPlane(source, 0, 0), pixelPlane(target, 0, 0)),
                  chromaPicker<BytePair>(manager, source, target), rows.first, rows.end);
}

// Blends luma and picks chroma.
template <class Type, class Pair>
Status resizePlanes(void* manager, const VImage& source, const VImage& target, Rows rows) {
  using T = typename Type::Sample;
  return fillBoth(
      BilinearResize<CentreAxis, Type, SameChannels<1>>(manager, samples<const T>(source, 1), samples<T>(target, 1)),
      chromaPicker<Pair>(manager, source, target), rows.first, rows.end);
}

Status resizePairs(void* manager, const VImage& source, const VImage& target, Rows rows) {
  // The limit applies to the narrower image in both directions, unlike in resizeExactly: reducing
  // 32 pixels to 8 takes the general path here.
  if (std::min(source.i32Width, target.i32Width) >= kNarrowestNV21) {
    if (const auto exactly = resizeNV21Exactly(manager, source, target, rows.first, rows.end)) return *exactly;
    if (exactRatio(source.i32Width, source.i32Height, target.i32Width, target.i32Height) == Ratio::kQuarter) {
      quarterByCentre<1, uint8_t>(plane(source, 0), plane(target, 0), rows.first, rows.end, 0);
      // Chroma has half the rows, so luma rows 4 to 8 stand for chroma rows 2 to 4. Neighbouring
      // ranges halve their common bound alike and leave neither gap nor overlap.
      quarterByCentre<2, uint8_t>(plane(source, 1), plane(target, 1), rows.first / 2, rows.end / 2, 0);
      return {};
    }
  }
  return resizePlanes<RoundedU8, BytePair>(manager, source, target, rows);
}

// The order of channels does not matter, since each channel is blended by itself; formats differ
// here by sample type and channel count. A null result becomes kUnsupported in the caller.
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
      return resizePairs;
    case kPixelS32:
      return resizeInterleaved<RoundedS32, 1>;
    case kPixelS32x3:
      return resizeInterleaved<RoundedS32, 3>;
    case kPixelS32x4:
      return resizeInterleaved<RoundedS32, 4>;
    case kPixelS16:
      return resizeInterleaved<RoundedS16, 1>;
    // Takes a different sample type from kPixelS32, so the two cases cannot be merged.
    case kPixelS32Alias:
      return resizeInterleaved<RoundedU32, 1>;
    case kPixelU16:
      return resizeGray16;
    case kPixelU16x4:
    case kPixelU16x4Alias:
    case kPixelRaw14x4:
      return resizeInterleaved<RoundedU16, 4>;
    case kPixelU16x3:
    case kPixelU16x3Alias:
      return resizeInterleaved<RoundedU16, 3>;
    case kPixelP010:
    case kPixelP016:
      return resizePlanes<RoundedU16, WordPair>;
    default:
      return nullptr;
  }
}

// Relies on the numeric order of the format constants: a format placed between these two counts as
// having a gray plane.
bool hasGrayPlane(uint32_t format) { return format >= kPixelNV12 && format <= kPixelYV12; }
bool hasPairs(uint32_t format) { return format == kPixelNV12 || format == kPixelNV21; }

// Gray stands for the luma plane of a YUV image. That of NV12 and NV21 takes the general path at every ratio.
Kernel* conversionKernel(uint32_t from, uint32_t to) {
  // Has to come before the wider test below, whose range starts at kPixelNV12 and would choose the
  // kernel with the exact ratios.
  if (hasPairs(from) && to == kPixelGray) return resizeGeneral<RoundedU8, 1>;
  // The kernel touches the first plane alone, so going from gray to YUV leaves the target's chroma
  // as it was.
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
      return pickPairs;
    case kPixelS16:
    case kPixelU16:
    case kPixelBytePair:
      // Picking copies bits without arithmetic, so signed, unsigned and paired bytes can share one
      // 16-bit kernel.
      return pickPlane<uint16_t>;
    default:
      return nullptr;
  }
}

Status check(const ozkImage* source, const ozkImage* target, Rows rows) {
  // Comes first because the checks below read through both pointers.
  if (!source || !target) return Cause::kMissing;
  const bool sound = checkCvImage(source) && checkCvImage(target) && areRows(target->i32Height, rows.first, rows.end);
  return sound ? Status() : cvFailure(Cause::kInvalid);
}

}  // namespace

Status cvResizeBilinear(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager) {
  KELO_RETURN_IF_ERROR(check(source, target, {firstRow, endRow}));
  const uint32_t from = source->u32PixelArrayFormat, to = target->u32PixelArrayFormat;
  // Equal formats and conversions have separate tables; either may yield null, which is reported
  // as kUnsupported.
  Kernel* kernel = from == to ? bilinearKernel(from) : conversionKernel(from, to);
  return kernel ? kernel(manager, *source, *target, {firstRow, endRow}) : Cause::kUnsupported;
}

Status cvResizeNearest(const ozkImage* source, ozkImage* target, int firstRow, int endRow, void* manager) {
  KELO_RETURN_IF_ERROR(check(source, target, {firstRow, endRow}));
  // Picking never converts, so differing formats are invalid here, whereas the bilinear entry
  // looks for a conversion.
  if (source->u32PixelArrayFormat != target->u32PixelArrayFormat) return Cause::kInvalid;
  Kernel* kernel = nearestKernel(source->u32PixelArrayFormat);
  return kernel ? kernel(manager, *source, *target, {firstRow, endRow}) : Cause::kUnsupported;
}

}  // namespace kelo

using namespace kelo;

int32_t keloResizeBilinear(const ozkImage* source, ozkImage* target, void* memoryManager) {
  // A null target yields an empty range instead of being read, and check then reports it as
  // missing.
  return cvResultOf(cvResizeBilinear(source, target, 0, target ? target->i32Height : 0, memoryManager));
}

int32_t keloResizeNearest(const ozkImage* source, ozkImage* target, void* memoryManager) {
  return cvResultOf(cvResizeNearest(source, target, 0, target ? target->i32Height : 0, memoryManager));
}
