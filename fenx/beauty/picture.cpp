#include "fenx/beauty/picture.h"

#include <utility>

#include "fenx/base/image_descriptor.h"

namespace kelo {

Picture::Picture(const VImageF& frame, const ImageOperations& operations)
    : operations_(operations), callersFormat_(frame.format), image_(VImageF2VImage(frame)) {
  if (frame.format != kPixelI420) return;
  // The same planes in another order.
  std::swap(image_.ppu8Plane[1], image_.ppu8Plane[2]);
  std::swap(image_.pi32Pitch[1], image_.pi32Pitch[2]);
  image_.u32PixelArrayFormat = kPixelYV12;
}

Picture::~Picture() {
  if (callersFormat_ == kPixelNV12 && image_.u32PixelArrayFormat == kPixelNV21) swapChroma(kPixelNV12);
}

VImage Picture::pixels() {
  if (image_.u32PixelArrayFormat == kPixelNV12) swapChroma(kPixelNV21);
  return image_;
}

void Picture::swapChroma(uint32_t format) {
  operations_.swapUV(image_.ppu8Plane[1], image_.ppu8Plane[1], image_.i32Width / 2, image_.i32Height / 2,
                     image_.pi32Pitch[1], image_.pi32Pitch[1]);
  image_.u32PixelArrayFormat = format;
}

}  // namespace kelo
