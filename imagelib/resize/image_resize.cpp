/*
 * Resizes whole images by nearest or bilinear sampling. resizeImage refuses unequal formats, then
 * goes by mode and format to pickers, one for each plane or interleaved pair of planes, or to the
 * bilinear functions. resizePixels works out the column taps and shares once; each band of rows
 * then multiplies source lines by them and blends two lines into a target row. The exported
 * functions turn a Status into an integer code, and some check sizes or formats first.
 */
#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/resize/nearest.h"
#include "imagelib/resize/resize.h"
#include "imagelib/resize/taps.h"

namespace kelo {
namespace {

// A width below 1 ends as an allocation failure, whereas a height below 1 makes empty pickers and
// succeeds; callers that want another answer check the size before.
Status resizeNearestNV21(const VImage& source, const VImage& target) {
  if (source.u32PixelArrayFormat != kPixelNV21 || target.u32PixelArrayFormat != kPixelNV21) return Cause::kUnsupported;
  if (target.i32Width < 1) return imageLog.allocationFailure(target.i32Width);
  const ConstPlane luma = pixelPlane(source, 0, 0);
  const Plane targetLuma = pixelPlane(target, 0, 0);
  // From 5 columns to 2 this is 2.5, while the chroma planes, 2 pairs to 1, would give 2.
  const Scale scale(luma, targetLuma);  // of chroma too
  return pickAll(CornerPicker<uint8_t>(luma, targetLuma, scale),
                 CornerPicker<BytePair>(pixelPlane(source, 1, 1), pixelPlane(target, 1, 1), scale));
}

Status resizeNearest(const VImage& source, const VImage& target) {
  // The first argument only names the element type. Each plane gets a scale of its own here,
  // unlike NV21.
  const auto picker = [&]<class Element>(Element, int index, int shift) {
    const ConstPlane from = pixelPlane(source, index, shift);
    const Plane to = pixelPlane(target, index, shift);
    return CornerPicker<Element>(from, to, {from, to});
  };
  switch (source.u32PixelArrayFormat) {
    case kPixelBGR:
    case kPixelRGB:
      return pickAll(picker(BytePixel(), 0, 0));
    case kPixelNV21:
      return target.i32Width < 1 || target.i32Height < 1 ? Cause::kInvalid : resizeNearestNV21(source, target);
    case kPixelYUV444:
    case kPixelYV12: {
      const int chromaShift = source.u32PixelArrayFormat == kPixelYV12 ? 1 : 0;
      return pickAll(picker(uint8_t(), 0, 0), picker(uint8_t(), 1, chromaShift), picker(uint8_t(), 2, chromaShift));
    }
    default:
      return Cause::kInvalid;
  }
}

Status resizeBilinear(const VImage& source, const VImage& target) {
  switch (source.u32PixelArrayFormat) {
    case kPixelBGR:
    case kPixelRGB:
    case kPixelBGRA:
      return resizePixels(plane(source), plane(target), pixelFormat(source.u32PixelArrayFormat).pixelBits / 8);
    case kPixelNV21:
      return resizeNV21(source, target);
    default:
      return Cause::kInvalid;
  }
}

void multiply(const float* __restrict row, const int32_t* __restrict taps, const float* __restrict shares, int count,
              float* __restrict products) {
  for (int i = 0; i < count; ++i) products[i] = shares[i] * row[taps[i]];
}

void blend(const float* __restrict upper, const float* __restrict lower, float lowerShare, int samples,
           uint8_t* __restrict out) {
  const float upperShare = 1 - lowerShare;
  for (int x = 0; x < samples; ++x) {
    // Both lines hold the left products first and the right ones from `samples` on. With 75 and 50
    // in both and a lowerShare of 0.5, the sum is 37.5 + 25 + 37.5 + 25 + 0.5 = 125.5, which the
    // cast cuts to 125.
    const float value = upperShare * upper[x] + upperShare * upper[samples + x] + lowerShare * lower[x] +
                        lowerShare * lower[samples + x] + 0.5f;
    out[x] = static_cast<uint8_t>(std::min(value, 255.0f));
  }
}

}  // namespace

// The first pixels of both planes lie on each other.
Status resizePixels(ConstPlane source, Plane target, int channels, Threads threads) {
  const int samples = target.width, width = target.width / channels, lastColumn = source.width / channels - 1;
  // An empty target succeeds before the source is looked at, even with null data.
  if (samples < 1 || target.height < 1) return {};
  if (lastColumn < 0 || source.height < 1) return Cause::kInvalid;
  if (!source.data || !target.data) return Cause::kMissing;
  // Of each sample the left tap, then of each the right one. A line keeps their products apart, since they are added
  // one after the other.
  const int products = 2 * samples;
  const OwnedBuffer<int32_t> taps(nullptr, products, "VImgResize_Bilinear_NEON");
  const OwnedBuffer<float> shares(nullptr, products, "VImgResize_Bilinear_NEON");
  if (!taps || !shares) return imageLog.allocationFailure(8 * int64_t{products});
  const Scale scale(source, target);
  for (int x = 0; x < width; ++x) {
    const float column = scale.x * static_cast<float>(x);
    // From 4 pixels to 8, x = 3 falls on 1.5: taps 1 and 2, share 0.5. x = 7 falls on 3.5, where
    // both taps are pixel 3 and the shares still add up to 1.
    const int left = std::min(static_cast<int>(column), lastColumn), right = std::min(left + 1, lastColumn);
    const float share = column - static_cast<float>(left);
    for (int k = 0; k < channels; ++k) {
      const int i = x * channels + k;
      taps[i] = left * channels + k;
      taps[samples + i] = right * channels + k;
      shares[i] = 1 - share;
      shares[samples + i] = share;
    }
  }

  return parallelRows(threads, target.height, 1, [&](int first, int end) -> Status {
    // Each band has memory of its own, two lines of products and then one source row as floats, so
    // bands share only the taps and shares, which they just read.
    const int64_t count = 2 * int64_t{products} + source.width;
    const OwnedBuffer<float> memory(nullptr, count, "VImgResize_Bilinear_NEON");
    if (!memory) return imageLog.allocationFailure(4 * count);
    float* const row = memory.get() + 2 * products;
    const auto resample = [&](int y, float* line) {
      std::copy_n(source.row(y), source.width, row);
      multiply(row, taps.get(), shares.get(), products, line);
    };
    LinePair<float> lines(memory.get(), memory.get() + products);
    for (int y = first; y < end; ++y) {
      const float at = scale.y * static_cast<float>(y);
      // From 2 rows to 8, target rows 0 to 3 all lie between source rows 0 and 1, with lower
      // shares of 0, 0.25, 0.5 and 0.75. From row 4 on, both lines are source row 1.
      const int upperRow = std::min(static_cast<int>(at), source.height - 1);
      lines.moveTo(upperRow, std::min(upperRow + 1, source.height - 1), resample);
      blend(lines.upper(), lines.lower(), at - static_cast<float>(upperRow), samples, target.row(y));
    }
    return {};
  });
}

Status resizeImage(const VImage& source, const VImage& target, uint32_t mode) {
  if (source.u32PixelArrayFormat != target.u32PixelArrayFormat) return Cause::kUnsupported;
  if (mode == kResizeNearest) return resizeNearest(source, target);
  return mode == kResizeBilinear ? resizeBilinear(source, target) : Cause::kInvalid;
}

}  // namespace kelo

using namespace kelo;

int64_t VImgResize(void*, const VImage* source, VImage* target, uint32_t mode) {
  const Status status = resizeImage(*source, *target, mode);
  // Callers know this failure by the code of the computer-vision base.
  const bool isBase = mode == kResizeBilinear && source->u32PixelArrayFormat == kPixelNV21;
  return isBase && status != Cause::kUnsupported ? cvResultOf(status) : resultOf(status);
}

int64_t VImgResize_Bilinear_NEON(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                                 uint8_t* target, int64_t targetPitch, int64_t targetWidth, int64_t targetHeight,
                                 int64_t channels) {
  // Checked first, since resizePixels divides by the channels.
  if (channels < 1) return kInvalidValue;
  const ConstPlane from = {source, static_cast<int>(sourceWidth * channels), static_cast<int>(sourceHeight),
                           sourcePitch};
  const Plane to = {target, static_cast<int>(targetWidth * channels), static_cast<int>(targetHeight), targetPitch};
  return resultOf(resizePixels(from, to, static_cast<int>(channels)));
}

int64_t VImgResize_opt(void*, const VImage* source, VImage* target) {
  // Equal formats other than NV21 pass this check and are refused by resizeNearestNV21.
  if (source->u32PixelArrayFormat != target->u32PixelArrayFormat) return kFormatMismatch;
  return VImgResize_Nearest_NV21_neon(source, target);
}

int64_t VImgResize_Nearest_NV21_neon(const VImage* source, VImage* target) {
  if (!source || !target) return kNullArgument;
  // Without this, a width of 0 would come back as an allocation failure.
  if (target->i32Width < 1 || target->i32Height < 1) return kInvalidValue;
  return VImgResizeNearestNV21_NormOpt(source, target);
}

int64_t VImgResizeNearestNV21_Upscale4(const VImage* source, VImage* target) {
  if (source->u32PixelArrayFormat != kPixelNV21 || target->u32PixelArrayFormat != kPixelNV21) return kFormatMismatch;
  // At exactly 4 times the size the scale is 0.25, so each source pixel fills a block of 4 x 4.
  if (target->i32Width != 4 * source->i32Width || target->i32Height != 4 * source->i32Height) return kInvalidValue;
  return VImgResizeNearestNV21_NormOpt(source, target);
}

int64_t VImgResizeNearestNV21_NormOpt(const VImage* source, VImage* target) {
  return resultOf(resizeNearestNV21(*source, *target));
}

// The indices are used unchecked, so each must lie within the source row; a count of 0 or less
// copies nothing.
void _Resize_HorNearest(const uint8_t* source, uint8_t* target, const int16_t* indices, int32_t count) {
  gather(source, target, indices, count);
}

void _s16Resize_HorNearest(const uint16_t* source, uint16_t* target, const int16_t* indices, int32_t count) {
  gather(source, target, indices, count);
}
