/*
 * Resizes whole images, with resizeFixed choosing the method by size, formats and mode. The order
 * of its tests decides the result: a copy at equal size comes first, then area mode, then NV21,
 * gray and finally the colour formats. resizeNV21 is a separate entry without modes; it blends
 * chroma pairs, where the general NV21 path of resizeFixed picks them.
 */
#include <cstdio>

#include "imagelib/base/plane.h"
#include "imagelib/resize/area_resize.h"
#include "imagelib/resize/nv21_resize.h"
#include "imagelib/resize/resize.h"

uint8_t vresizeParallel = 0;

namespace kelo {
namespace {

constexpr int kSmallestSide = 5;
constexpr int kNarrowestFourfold = 16;  // narrower NV21 images take the general path

template <class Channels>
Status resizeTruncated(ConstPlane source, Plane target) {
  return resizeBilinear<CentreAxis, TruncatedU8, Channels>(nullptr, source, target, 0, target.height);
}

Status resizeGray(ConstPlane source, Plane target, uint32_t mode) {
  // Nearest and corner modes are settled before the ratio is looked at, so the exact paths below
  // serve only the remaining modes.
  if (mode == kFixNearest) return pickNearest<uint8_t>(nullptr, source, target, 0, target.height);
  if (mode == kFixBilinearCorner)
    return resizeBilinear<CornerAxis, TruncatedU8Wide, SameChannels<1>>(nullptr, source, target, 0, target.height);
  switch (exactRatio(source.width, source.height, target.width, target.height)) {
    case Ratio::kHalf:
      halve<1>(source, target, 0, target.height);
      return {};
    case Ratio::kQuarter:
      // All sixteen pixels count, and rounding happens twice: blocks with sums 2, 2, 0 and 0 have
      // means 1, 1, 0 and 0, and these give (2 + 2) >> 2 = 1.
      quarterByMeans<1>(source, target);
      return {};
    case Ratio::kDouble:
      enlargeTwice<1, NestedMeans>(source, target, 0, target.height);
      return {};
    case Ratio::kFourfold:
      return enlargeFourTimes<1, RoundedTwice<uint8_t>>(nullptr, source, target, 0, target.height);
    default:
      return resizeTruncated<SameChannels<1>>(source, target);
  }
}

// Chroma pairs are picked, not blended: the pair that belongs to the first luma sample next to the target's.
class ChromaByLuma {
 public:
  // Positions come from the luma sizes, not the chroma ones. The column table is worked out once
  // here, while fill maps rows as it goes.
  ChromaByLuma(const VImage& source, const VImage& target)
      : source_(pixelPlane(source, 1, 1)),
        target_(pixelPlane(target, 1, 1)),
        down_(source.i32Height, target.i32Height),
        columns_(cvBuffer<uint16_t>(nullptr, target_.width, "pickChromaByLuma")) {
    const CentreAxis across(source.i32Width, target.i32Width);
    // Target pair i begins at luma column 2i; if the first source column for it is 5, pair 2 is
    // taken. After a failed allocation the loop does not run, and operator bool tells the caller.
    for (int i = 0; columns_ && i < target_.width; ++i) columns_[i] = static_cast<uint16_t>(across(2 * i).first / 2);
  }
  explicit operator bool() const { return static_cast<bool>(columns_); }

  void fill(int firstRow, int endRow) const {
    pickRows<BytePair>(source_, target_, columns_.get(), firstRow, endRow,
                       [this](int row) { return down_(2 * row).first / 2; });
  }

 private:
  ConstPlane source_;
  Plane target_;
  CentreAxis down_;
  CvBuffer<uint16_t> columns_;
};

// Even sides give each 2 x 2 block of luma its own chroma pair. Both NV21 paths test this before
// they touch a plane.
bool isWholeNV21(const VImage& image) {
  return hasPixels(image) && image.ppu8Plane[1] && image.i32Width % 2 == 0 && image.i32Height % 2 == 0;
}

Status resizeNV21Truncated(const VImage& source, const VImage& target) {
  if (!isWholeNV21(source) || !isWholeNV21(target)) return Cause::kInvalid;
  const Ratio ratio = exactRatio(source.i32Width, source.i32Height, target.i32Width, target.i32Height);
  // Settled before resizeNV21Exactly is asked, so that a quarter always uses means of means for
  // luma and chroma alike.
  if (ratio == Ratio::kQuarter) {
    quarterByMeans<1>(plane(source, 0), plane(target, 0));
    quarterByMeans<2>(plane(source, 1), plane(target, 1));
    return {};
  }
  // Only the fourfold ratio has this limit: 12 pixels enlarged to 48 are blended by the general
  // path, while 12 doubled to 24 may still go the exact way.
  const bool tooNarrow = ratio == Ratio::kFourfold && source.i32Width < kNarrowestFourfold;
  if (!tooNarrow)
    if (const auto exactly = resizeNV21Exactly(nullptr, source, target, 0, target.i32Height)) return *exactly;
  return fillBoth(BilinearResize<CentreAxis, TruncatedU8, SameChannels<1>>(nullptr, plane(source, 0), plane(target, 0)),
                  ChromaByLuma(source, target), 0, target.i32Height);
}

bool isGrayOrYuv(uint32_t format) { return format == kPixelGray || (format >= kPixelNV12 && format <= kPixelYV12); }

// The first plane of a gray or YUV image as a gray one.
Plane luma(const VImage& image) { return {image.ppu8Plane[0], image.i32Width, image.i32Height, image.pi32Pitch[0]}; }

}  // namespace

Status resizeFixed(const VImage& source, const VImage& target, uint32_t mode) {
  for (const VImage* image : {&source, &target})
    if (image->i32Width < kSmallestSide || image->i32Height < kSmallestSide) return Cause::kInvalid;
  const uint32_t from = source.u32PixelArrayFormat, to = target.u32PixelArrayFormat;
  const bool sameSize = source.i32Width == target.i32Width && source.i32Height == target.i32Height;
  if (!source.ppu8Plane[0] || !target.ppu8Plane[0]) return Cause::kMissing;
  // Precedes every look at the mode, so images of equal size and format are copied even in area
  // mode or in a format that cannot be resized below.
  if (from == to && sameSize && pixelFormat(from).planes > 0) {
    if (!hasPixels(source) || !hasPixels(target)) return Cause::kMissing;
    copyPlanes(source, target);
    return {};
  }
  if (mode == kFixArea) {
    // Area mode ends here in either case, so none of the later branches sees it.
    if (from != kPixelGray || to != kPixelGray) return Cause::kUnsupported;
    return resizeArea(luma(source), luma(target));
  }
  // The mode is not passed on: nearest and corner requests for NV21 get the same result as plain
  // bilinear ones.
  if (from == kPixelNV21 && to == kPixelNV21) return resizeNV21Truncated(source, target);
  // One side must be gray, and only first planes are used, so a YUV target keeps its chroma.
  if (isGrayOrYuv(from) && isGrayOrYuv(to) && (from == kPixelGray || to == kPixelGray))
    return resizeGray(luma(source), luma(target), mode);
  // Decides which error a mismatch gets. Gray to BGR or NV12 to NV21 is invalid, while BGR to gray
  // passes on and ends as unsupported.
  if (from != to && (from == kPixelGray || (isGrayOrYuv(from) && to != kPixelGray))) return Cause::kInvalid;
  // Nearest mode falls through to kUnsupported for BGR; corner mode is blended with the centre
  // axis like the rest.
  if (from == kPixelBGR && to == kPixelBGR && mode != kFixNearest)
    return resizeTruncated<SameChannels<3>>(plane(source), plane(target));
  // Applies whatever the mode, so a nearest request is blended here too.
  if (from == kPixelRGBA && to == kPixelBGR) return resizeTruncated<RgbaToBgr>(plane(source), plane(target));
  if (from != to) puts("unsupported mode");
  return Cause::kUnsupported;
}

Status resizeNV21(const VImage& source, const VImage& target) {
  if (!isWholeNV21(source) || !isWholeNV21(target)) return Cause::kInvalid;
  const ConstPlane luma = plane(source, 0), chroma = plane(source, 1);
  const Plane targetLuma = plane(target, 0), targetChroma = plane(target, 1);
  // At a half, the general path would weigh the four pixels of each block equally, which is the
  // mean that halve computes.
  if (exactRatio(source.i32Width, source.i32Height, target.i32Width, target.i32Height) == Ratio::kHalf) {
    halve<1>(luma, targetLuma, 0, targetLuma.height);  // the same values, faster
    halve<2>(chroma, targetChroma, 0, targetChroma.height);
    return {};
  }
  // Chroma is blended as a plane of two interleaved channels, so the two bytes of a pair never
  // mix.
  return fillBoth(BilinearResize<CentreAxis, RoundedU8, SameChannels<1>>(nullptr, luma, targetLuma),
                  BilinearResize<CentreAxis, RoundedU8, SameChannels<2>>(nullptr, chroma, targetChroma), 0,
                  targetLuma.height);
}

}  // namespace kelo

using namespace kelo;

int32_t ozkResizeFix(const ozkImage* source, ozkImage* target, uint32_t mode) {
  if (!source || !target) return kCvInvalid;
  // The flag only prints this message; the resize still runs on the calling thread.
  if (vresizeParallel) puts("please open _MULTI_THREADS_ macro,run ozkReisze single thread instead.");
  return cvResultOf(resizeFixed(*source, *target, mode));
}

int32_t ozkResizeNV21BilinearU8(const ozkImage* source, ozkImage* target) {
  return source && target ? cvResultOf(resizeNV21(*source, *target)) : int32_t{kCvInvalid};
}
