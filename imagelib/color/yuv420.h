// 4:2:0 images against blue, green and red, a 2 x 2 block at a time: an odd last row or column isn't written.
#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

#include "kelo/image.h"

namespace kelo {

// Whether VImgFmtTransfer makes an NV21 image of it.
constexpr bool turnsIntoNv21(uint32_t format) {
  constexpr uint32_t kFormats[] = {kPixelNV21, kPixelBGR, kPixelRGB, kPixelBGRA, kPixelNV12, kPixelYUV444, kPixelYV12};
  return std::ranges::find(kFormats, format) != std::end(kFormats);
}

// The same planes in the order of YV12; other images than I420 stay as they are.
inline VImage i420AsYv12(VImage image) {
  if (image.u32PixelArrayFormat != kPixelI420) return image;
  std::swap(image.ppu8Plane[1], image.ppu8Plane[2]);
  std::swap(image.pi32Pitch[1], image.pi32Pitch[2]);
  image.u32PixelArrayFormat = kPixelYV12;
  return image;
}

// From BGR, RGB or BGRA into NV21 or YV12.
void pixelsToYuv420(const VImage& pixels, const VImage& yuv);
// From NV21 or YV12 into BGR or RGB. NV21 of an odd size writes nothing.
void yuv420ToPixels(const VImage& yuv, const VImage& pixels);

}  // namespace kelo
