#include "fenx/beauty/picture.h"

#include <utility>

#include "fenx/base/image_descriptor.h"
#include "imagelib/color/yuv420.h"
#include "kelo/color.h"

namespace kelo {
namespace {

// The upper byte of a 10-bit sample is its value in 8 bits. The lower one stays in the frame, so that what nobody
// changes keeps its finer steps. `exchange` takes the upper byte and its place in NV21.
template <class Exchange>
void forUpperBytes(const VImage& p010, const VImage& nv21, Exchange exchange) {
  for (int i = 0; i < 2; ++i) {
    const Plane bytes = plane(nv21, i);
    for (int y = 0; y < bytes.height; ++y) {
      uint8_t* samples = plane(p010, i).row(y) + 1;
      uint8_t* row = bytes.row(y);
      // Chroma comes in pairs, here in the other order.
      for (int x = 0; x < bytes.width; ++x) exchange(samples[2 * x], row[x ^ i]);
    }
  }
}

void toNv21(const VImage& frame, VImage& nv21) {
  if (frame.u32PixelArrayFormat == kPixelP010)
    forUpperBytes(frame, nv21, [](const uint8_t& sample, uint8_t& byte) { byte = sample; });
  else
    VImgFmtTransfer(&frame, &nv21);
}

void fromNv21(const VImage& nv21, VImage& frame) {
  if (frame.u32PixelArrayFormat == kPixelP010)
    forUpperBytes(frame, nv21, [](uint8_t& sample, const uint8_t& byte) { sample = byte; });
  else
    VImgFmtTransfer(&nv21, &frame);
}

bool isServed(uint32_t format) { return format == kPixelP010 || (turnsIntoNv21(format) && format != kPixelBGRA); }

}  // namespace

Picture::Picture(const VImageF& frame, oqe::MemAlloctor& allocator)
    : frame_(VImageF2VImage(frame)), allocator_(allocator) {
  if (frame.format != kPixelI420) return;
  // The same planes in another order.
  std::swap(frame_.ppu8Plane[1], frame_.ppu8Plane[2]);
  std::swap(frame_.pi32Pitch[1], frame_.pi32Pitch[2]);
  frame_.u32PixelArrayFormat = kPixelYV12;
}

Picture::~Picture() {
  if (nv21_.ppu8Plane[0]) fromNv21(nv21_, frame_);
}

Status Picture::pixels(VImage& nv21) {
  if (!nv21_.ppu8Plane[0]) KELO_RETURN_IF_ERROR(convert());
  nv21 = nv21_;
  return {};
}

Status Picture::convert() {
  const uint32_t format = frame_.u32PixelArrayFormat;
  if (!isServed(format)) return Cause::kUnsupported;
  VImage nv21 = frame_;
  nv21.u32PixelArrayFormat = kPixelNV21;
  if (format == kPixelYV12) {  // the luma stays where it is
    const int width = frame_.i32Width + frame_.i32Width % 2, rows = frame_.i32Height / 2 + frame_.i32Height % 2;
    KELO_RETURN_IF_ERROR(converted_.create(&allocator_, width, rows, kPixelGray));
    nv21.ppu8Plane[1] = converted_->data[0];
    nv21.pi32Pitch[1] = static_cast<int32_t>(converted_->stride[0]);
  } else if (format != kPixelNV21 && format != kPixelNV12) {
    frame_ = evenPart(frame_);  // beyond it, nothing can be given back
    KELO_RETURN_IF_ERROR(converted_.create(&allocator_, frame_.i32Width, frame_.i32Height, kPixelNV21));
    nv21 = VImageF2VImage(*converted_);
  }
  toNv21(frame_, nv21);
  nv21_ = nv21;
  return {};
}

}  // namespace kelo
