// Memory for the images of the main interface, from the caller's allocator or, where that is null, the heap.
#pragma once

#include <cstddef>
#include <cstdint>

#include "fenx/base/image_descriptor.h"
#include "phone/oqe.h"

namespace oqe::ImgOps {

// All planes share one buffer, with rows of a multiple of 8 bytes. kUnsupported for an unknown format or an empty size,
// kNoMemory; `image` is then cleared.
kelo::Status createImage(MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImageEx& image);
kelo::Status createImage(MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImage& image);
// A cleared image is left as it is.
void deleteImage(MemAlloctor* allocator, VImageEx& image);
void deleteImage(MemAlloctor* allocator, VImage& image);

}  // namespace oqe::ImgOps

namespace kelo {

void* fenxAlloc(oqe::MemAlloctor* allocator, size_t size);
void fenxFree(oqe::MemAlloctor* allocator, void* memory);

// The strides are either those of the buffer or, for code that expects no gaps, the bytes of a row.
enum class Strides { kPadded, kPacked };

// In a caller's record. Only tests call these today.
Status createVImageF(oqe::MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format, VImageF& image,
                     Strides strides);
void releaseVImageF(oqe::MemAlloctor* allocator, VImageF& image);

// An image that goes back to its allocator.
class ImageBuffer {
 public:
  ImageBuffer() = default;
  ImageBuffer(const ImageBuffer&) = delete;
  ImageBuffer& operator=(const ImageBuffer&) = delete;
  ~ImageBuffer() { release(); }

  // Lets go of what it held before. The allocator can't be null here; it outlives the image.
  Status create(oqe::MemAlloctor* allocator, int32_t width, int32_t height, uint32_t format,
                Strides strides = Strides::kPadded);
  void release();

  explicit operator bool() const { return image_.ppu8Plane[0] != nullptr; }
  const VImage& operator*() const { return image_; }
  VImage& operator*() { return image_; }
  const VImage* operator->() const { return &image_; }
  VImage* operator->() { return &image_; }

 private:
  oqe::MemAlloctor* allocator_ = nullptr;
  VImage image_ = {};
};

}  // namespace kelo
