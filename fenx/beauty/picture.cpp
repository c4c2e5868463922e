#include "fenx/beauty/picture.h"

#include <algorithm>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/color/yuv420.h"

namespace kelo {
namespace {

// The upper byte of a 10-bit sample is its value in 8 bits. The lower one stays in the frame, so that what nobody
// changes keeps its finer steps. `exchange` takes the upper byte and its place in NV21.
template <class Exchange>
void forUpperBytes(const VImage& p010, const VImage& nv21, Exchange exchange) {
  const Plane luma = plane(nv21), chroma = plane(nv21, 1);
  for (int y = 0; y < luma.height; ++y) {
    uint8_t* __restrict samples = plane(p010).row(y) + 1;
    uint8_t* __restrict bytes = luma.row(y);
    for (int x = 0; x < luma.width; ++x) exchange(samples[2 * x], bytes[x]);
  }
  for (int y = 0; y < chroma.height; ++y) {  // whose pairs have another order
    uint8_t* __restrict samples = plane(p010, 1).row(y) + 1;
    uint8_t* __restrict bytes = chroma.row(y);
    for (int x = 0; x < chroma.width; x += 2) {
      exchange(samples[2 * x], bytes[x + 1]);
      exchange(samples[2 * x + 2], bytes[x]);
    }
  }
}

// NV12 and NV21 differ in the order of chroma only.
bool swapChroma(const VImage& frame, SwapUV* swapUV) {
  if (frame.u32PixelArrayFormat != kPixelNV12) return false;
  uint8_t* const chroma = frame.ppu8Plane[1];
  swapUV(chroma, chroma, frame.i32Width / 2, frame.i32Height / 2, frame.pi32Pitch[1], frame.pi32Pitch[1]);
  return true;
}

// Both ways are there for every format that is served.
void toNv21(const VImage& frame, const VImage& nv21, SwapUV* swapUV) {
  if (swapChroma(frame, swapUV)) return;
  if (frame.u32PixelArrayFormat == kPixelP010)
    forUpperBytes(frame, nv21, [](const uint8_t& sample, uint8_t& byte) { byte = sample; });
  else
    (void)convertImage(frame, nv21);
}

void fromNv21(const VImage& nv21, const VImage& frame, SwapUV* swapUV) {
  if (swapChroma(frame, swapUV)) return;
  if (frame.u32PixelArrayFormat == kPixelP010)
    forUpperBytes(frame, nv21, [](uint8_t& sample, const uint8_t& byte) { sample = byte; });
  else
    (void)convertImage(nv21, frame);
}

bool isServed(uint32_t format) { return format == kPixelP010 || (turnsIntoNv21(format) && format != kPixelBGRA); }

}  // namespace

Picture::Picture(const VImage& frame, oqe::MemAlloctor& allocator, SwapUV* swapUV)
    : frame_(i420AsYv12(frame)), allocator_(allocator), swapUV_(swapUV) {}

Picture::~Picture() {
  (void)guarded([&] { return finish(); });
}

Status Picture::finish() {
  const Status status = isTextureValid_ ? unload() : Status();
  if (nv21_.ppu8Plane[0]) fromNv21(nv21_, frame_, swapUV_);
  nv21_ = {};
  return status;
}

Status Picture::pixels(VImage& nv21) {
  if (isTextureValid_) KELO_RETURN_IF_ERROR(unload());
  if (!nv21_.ppu8Plane[0]) KELO_RETURN_IF_ERROR(convert());
  nv21 = nv21_;
  return {};
}

Status Picture::allBits(VImage& image) {
  if (frame_.u32PixelArrayFormat != kPixelP010) return pixels(image);
  KELO_RETURN_IF_ERROR(finish());
  image = frame_;
  return {};
}

Status Picture::texture(FrameTexture*& texture) {
  if (!isTextureValid_) {
    if (!nv21_.ppu8Plane[0]) KELO_RETURN_IF_ERROR(convert());
    if (frame_.u32PixelArrayFormat == kPixelP010) fromNv21(nv21_, frame_, swapUV_);
    if (!texture_) texture_.emplace(allocator_);
    if (const Status status = texture_->load(loaded()); !status.ok()) {
      texture_.reset();  // what has half begun is of no use to the next one
      return status;
    }
    isTextureValid_ = true;
  }
  texture_->forgetErrors();
  texture = &*texture_;
  return {};
}

// Whatever happens, the pixels are valid afterwards: where it fails, they are what they were before.
Status Picture::unload() {
  isTextureValid_ = false;
  const Status status = texture_->store(loaded());
  if (!status.ok()) FENX_LOG(Error, "readTexture failed ret = %d", fenxResultOf(status));
  if (frame_.u32PixelArrayFormat == kPixelP010) toNv21(frame_, nv21_, swapUV_);
  return status;
}

Status Picture::convert() {
  const uint32_t format = frame_.u32PixelArrayFormat;
  if (!isServed(format)) {
    FENX_LOG(Error, "unsupport format %d", static_cast<int>(format));
    return Cause::kUnsupported;
  }
  VImage nv21 = frame_;
  nv21.u32PixelArrayFormat = kPixelNV21;
  if (format == kPixelYV12) {  // the luma stays where it is
    const int width = std::max(frame_.i32Width & ~1, 2), rows = std::max(frame_.i32Height / 2, 1);
    KELO_RETURN_IF_ERROR(converted_.create(&allocator_, width, rows, kPixelGray));
    nv21.ppu8Plane[1] = converted_->ppu8Plane[0];
    nv21.pi32Pitch[1] = converted_->pi32Pitch[0];
  } else if (format != kPixelNV21 && format != kPixelNV12) {
    frame_ = evenPart(frame_);  // beyond it, nothing can be given back
    KELO_RETURN_IF_ERROR(converted_.create(&allocator_, frame_.i32Width, frame_.i32Height, kPixelNV21));
    nv21 = *converted_;
  }
  toNv21(frame_, nv21, swapUV_);
  nv21_ = nv21;
  return {};
}

}  // namespace kelo
