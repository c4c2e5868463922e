#include <algorithm>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/resize/nearest.h"
#include "imagelib/resize/taps.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

struct Size {
  int width, height;
};

struct Scale {  // source pixels a target pixel
  float x, y;
  Scale(Size source, Size target)
      : x(static_cast<float>(source.width) / static_cast<float>(target.width)),
        y(static_cast<float>(source.height) / static_cast<float>(target.height)) {}
};

int pick(int position, float scale, int count) {
  return std::min(static_cast<int>(static_cast<float>(position) * scale), count - 1);
}

// The first pixels of both planes lie on each other.
template <class Pixel>
int64_t resizeNearest(const VImage& source, const VImage& target, int plane, Size from, Size to, Scale scale) {
  if (to.width < 1 || to.height < 1 || from.width < 1 || from.height < 1) return kOk;
  const OwnedBuffer<int16_t> columns(nullptr, to.width, "resizeNearest");
  if (!columns) return imageLog.allocationFailure(2 * int64_t{to.width});
  for (int x = 0; x < to.width; ++x) columns[x] = static_cast<int16_t>(pick(x, scale.x, from.width));
  pickRows<Pixel>(source.ppu8Plane[plane], source.pi32Pitch[plane], target.ppu8Plane[plane], target.pi32Pitch[plane],
                  columns.get(), to.width, 0, to.height, [&](int y) { return pick(y, scale.y, from.height); });
  return kOk;
}

Size sizeOf(const VImage& image) { return {image.i32Width, image.i32Height}; }
Size chromaSizeOf(const VImage& image) { return {image.i32Width / 2, image.i32Height / 2}; }

template <class Pixel>
int64_t resizeNearest(const VImage& source, const VImage& target, int plane) {
  return resizeNearest<Pixel>(source, target, plane, sizeOf(source), sizeOf(target), {sizeOf(source), sizeOf(target)});
}

int64_t resizeNearest(const VImage& source, VImage& target) {
  switch (source.u32PixelArrayFormat) {
    case kPixelBGR:
    case kPixelRGB:
      return resizeNearest<BytePixel>(source, target, 0);
    case kPixelNV21:
      return VImgResize_Nearest_NV21_neon(&source, &target);
    case kPixelYUV444:
      for (int i = 0; i < 3; ++i)
        if (const int64_t result = resizeNearest<uint8_t>(source, target, i)) return result;
      return kOk;
    case kPixelYV12: {
      const Size from = chromaSizeOf(source), to = chromaSizeOf(target);
      int64_t result = resizeNearest<uint8_t>(source, target, 0);
      for (int i = 1; i < 3 && result == kOk; ++i)
        result = resizeNearest<uint8_t>(source, target, i, from, to, {from, to});
      return result;
    }
    default:
      return kInvalidValue;
  }
}

int64_t resizeBilinear(const VImage& source, VImage& target) {
  const int channels = pixelFormat(source.u32PixelArrayFormat).pixelBits / 8;
  switch (source.u32PixelArrayFormat) {
    case kPixelBGR:
    case kPixelRGB:
    case kPixelBGRA:
      return VImgResize_Bilinear_NEON(source.ppu8Plane[0], source.pi32Pitch[0], source.i32Width, source.i32Height,
                                      target.ppu8Plane[0], target.pi32Pitch[0], target.i32Width, target.i32Height,
                                      channels);
    case kPixelNV21:
      return ozkResizeNV21BilinearU8(&source, &target);
    default:
      return kInvalidValue;
  }
}

}  // namespace

int64_t VImgResize(void*, const VImage* source, VImage* target, uint32_t mode) {
  if (source->u32PixelArrayFormat != target->u32PixelArrayFormat) return kFormatMismatch;
  if (mode == kResizeNearest) return resizeNearest(*source, *target);
  return mode == kResizeBilinear ? resizeBilinear(*source, *target) : int64_t{kInvalidValue};
}

int64_t VImgResize_Bilinear_NEON(const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                                 uint8_t* target, int64_t targetPitch, int64_t targetWidth, int64_t targetHeight,
                                 int64_t channels) {
  const Size from = {static_cast<int>(sourceWidth), static_cast<int>(sourceHeight)};
  const Size to = {static_cast<int>(targetWidth), static_cast<int>(targetHeight)};
  const int samples = to.width * static_cast<int>(channels);
  if (samples < 1 || to.height < 1) return kOk;
  // A line keeps the products of the left and of the right taps apart, since they are added one after the other.
  const OwnedBuffer<float> memory(nullptr, 4 * int64_t{samples}, "VImgResize_Bilinear_NEON");
  if (!memory) return imageLog.allocationFailure(16 * int64_t{samples});

  const Scale scale(from, to);
  LinePair<float> lines(memory.get(), memory.get() + 2 * samples);
  for (int y = 0; y < to.height; ++y) {
    const float at = scale.y * static_cast<float>(y);
    const int upperRow = std::min(static_cast<int>(at), from.height - 1);
    lines.moveTo(upperRow, std::min(upperRow + 1, from.height - 1), [&](int row, float* line) {
      const uint8_t* in = source + row * sourcePitch;
      for (int x = 0; x < to.width; ++x) {
        const float column = scale.x * static_cast<float>(x);
        const int left = std::min(static_cast<int>(column), from.width - 1), right = std::min(left + 1, from.width - 1);
        const float share = column - static_cast<float>(left);
        for (int k = 0; k < channels; ++k, ++line) {
          line[0] = (1 - share) * in[left * channels + k];
          line[samples] = share * in[right * channels + k];
        }
      }
    });
    const float *upper = lines.upper(), *lower = lines.lower();
    const float lowerShare = at - static_cast<float>(upperRow), upperShare = 1 - lowerShare;
    uint8_t* out = target + y * targetPitch;
    for (int x = 0; x < samples; ++x) {
      const float value = upperShare * upper[x] + upperShare * upper[samples + x] + lowerShare * lower[x] +
                          lowerShare * lower[samples + x] + 0.5f;
      out[x] = static_cast<uint8_t>(std::min(value, 255.0f));
    }
  }
  return kOk;
}

int64_t VImgResize_opt(void*, const VImage* source, VImage* target) {
  if (source->u32PixelArrayFormat != target->u32PixelArrayFormat) return kFormatMismatch;
  return VImgResize_Nearest_NV21_neon(source, target);
}

int64_t VImgResize_Nearest_NV21_neon(const VImage* source, VImage* target) {
  if (!source || !target) return kNullArgument;
  if (target->i32Width < 1 || target->i32Height < 1) return kInvalidValue;
  return VImgResizeNearestNV21_NormOpt(source, target);
}

int64_t VImgResizeNearestNV21_Upscale4(const VImage* source, VImage* target) {
  if (source->u32PixelArrayFormat != kPixelNV21 || target->u32PixelArrayFormat != kPixelNV21) return kFormatMismatch;
  if (target->i32Width != 4 * source->i32Width || target->i32Height != 4 * source->i32Height) return kInvalidValue;
  return VImgResizeNearestNV21_NormOpt(source, target);
}

// Chroma pairs are picked by the scale of the luma plane.
int64_t VImgResizeNearestNV21_NormOpt(const VImage* source, VImage* target) {
  if (source->u32PixelArrayFormat != kPixelNV21 || target->u32PixelArrayFormat != kPixelNV21) return kFormatMismatch;
  if (target->i32Width < 1) return imageLog.allocationFailure(2 * int64_t{target->i32Width});
  const int64_t result = resizeNearest<uint8_t>(*source, *target, 0);
  if (result != kOk) return result;
  return resizeNearest<BytePair>(*source, *target, 1, chromaSizeOf(*source), chromaSizeOf(*target),
                                 {sizeOf(*source), sizeOf(*target)});
}

void _Resize_HorNearest(const uint8_t* source, uint8_t* target, const int16_t* indices, int32_t count) {
  gather(source, target, indices, count);
}

void _s16Resize_HorNearest(const uint16_t* source, uint16_t* target, const int16_t* indices, int32_t count) {
  gather(source, target, indices, count);
}
