/*
 * Lays out images in a single allocation and gives them back. The createImage that fills a
 * VImageEx does the work; the other overload, the VImageF functions and ImageBuffer pass through
 * it, and all releases end in the deleteImage for a VImage. An image has to be released with the
 * allocator that made it, as the record doesn't remember it; ImageBuffer keeps the two together.
 */
#include "fenx/base/image_buffer.h"

#include <cinttypes>
#include <cstdlib>

#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/pixel_format.h"

using namespace kelo;

namespace oqe {

Status ImgOps::createImage(MemAlloctor* allocator, int32_t width, int32_t height, uint32_t code, VImageEx& out) {
  // Cleared first and assigned only at the end, so every failure leaves an empty image.
  out = {};
  const PixelFormat& format = pixelFormat(code);
  if (!(format.users & kMainInterface) || width < 1 || height < 1) {
    ALGO_LOG(Error, "unsupported format! format 0x%x width %d height %d planeNum %d stride %d scanline %d", code, width,
             height, format.planes, static_cast<int>(format.rowBytes(0, width)), height);
    return Cause::kUnsupported;
  }

  VImageEx made = {{code, width, height}};
  // A row of 642 bytes gets a stride of (642 + 7) / 8 * 8 = 648. The sums are in 64 bits, so huge
  // sizes reach the limit below without wrapping.
  const int64_t stride = (int64_t{format.rowBytes(0, width)} + 7) / 8 * 8;
  int64_t size = 0;
  for (int i = 0; i < format.planes; ++i) {
    // Chroma strides derive from the rounded one: 104 becomes 52 where chroma has half the width.
    const int64_t planeStride = i ? stride >> format.chromaWidthShift : stride;
    // The last row of an odd height has chroma too.
    const int64_t rows = i ? (int64_t{height} + format.chromaRowsShift) >> format.chromaRowsShift : height;
    made.image.pi32Pitch[i] = static_cast<int32_t>(planeStride);
    made.scanline[i] = static_cast<uint32_t>(rows);
    size += planeStride * rows;
  }

  // More than INT32_MAX bytes are never asked of the allocator and end like a failed allocation.
  auto* data = size > INT32_MAX ? nullptr : static_cast<uint8_t*>(fenxAlloc(allocator, size));
  if (!data) {
    ALGO_LOG(Error, "malloc memory failed! memAlloctor %p dataSize %" PRId64, static_cast<void*>(allocator), size);
    return Cause::kNoMemory;
  }
  // The total for all planes goes into the first entry, because there is one buffer.
  made.size[0] = static_cast<uint32_t>(size);
  for (int i = 0; i < format.planes; ++i) {
    made.image.ppu8Plane[i] = data;
    data += int64_t{made.image.pi32Pitch[i]} * made.scanline[i];
  }
  ALGO_LOG(Verbose,
           "createImg memAlloctor %p width %d height %d format 0x%x stride %d scanline %d planeNum %d dataSize %" PRId64
           " data %p",
           static_cast<void*>(allocator), width, height, code, made.image.pi32Pitch[0], height, format.planes, size,
           static_cast<void*>(made.image.ppu8Plane[0]));
  out = made;
  return {};
}

Status ImgOps::createImage(MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImage& image) {
  VImageEx made;
  const Status status = createImage(allocator, width, height, format, made);
  image = made.image;
  return status;
}

void ImgOps::deleteImage(MemAlloctor* allocator, VImageEx& image) {
  deleteImage(allocator, image.image);
  image = {};
}

void ImgOps::deleteImage(MemAlloctor* allocator, VImage& image) {
  if (image.ppu8Plane[0]) {
    ALGO_LOG(Verbose, "deleteImg memAlloctor %p img %s", static_cast<void*>(allocator), imageToString(image).c_str());
    // The first plane's address is that of the whole buffer, so the other planes must not be
    // freed.
    fenxFree(allocator, image.ppu8Plane[0]);
  }
  // A second call then finds no plane and frees nothing.
  image = {};
}

}  // namespace oqe

namespace kelo {
namespace {

Status createImage(oqe::MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImage& image,
                   Strides strides) {
  const Status status = oqe::ImgOps::createImage(allocator, width, height, format, image);
  if (!status.ok()) FENX_LOG(Error, "oqe::ImgOps::createImage failed, ret=%d", fenxResultOf(status));
  // Only the strides shrink. The planes keep the addresses of the padded layout, so unused bytes
  // remain after each.
  if (strides == Strides::kPacked) getPlaneSizes(image.i32Width, image.u32PixelArrayFormat, image.pi32Pitch);
  return status;
}

}  // namespace

void* fenxAlloc(oqe::MemAlloctor* allocator, size_t size) { return allocator ? allocator->malloc(size) : malloc(size); }

void fenxFree(oqe::MemAlloctor* allocator, void* memory) {
  if (allocator)
    allocator->free(memory);
  else
    free(memory);
}

Status ImageBuffer::create(oqe::MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format,
                           Strides strides) {
  // Has to come before allocator_ changes, since the old image belongs to the old allocator.
  release();
  // Further down a null allocator would mean the heap, so it is turned away here; the holder is
  // empty by then.
  if (!allocator) return Cause::kMissing;
  allocator_ = allocator;
  return createImage(allocator, width, height, format, image_, strides);
}

void ImageBuffer::release() { oqe::ImgOps::deleteImage(allocator_, image_); }

Status createVImageF(oqe::MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImageF& image,
                     Strides strides) {
  VImage made;
  const Status status = createImage(allocator, width, height, format, made, strides);
  image = VImage2VImageF(made);
  return status;
}

void releaseVImageF(oqe::MemAlloctor* allocator, VImageF& image) {
  VImage buffer = VImageF2VImage(image);
  oqe::ImgOps::deleteImage(allocator, buffer);
  image = {};
}

}  // namespace kelo
