// Rows of samples: what the typed cores of the image functions work on. Builds with assertions end at a row that lies
// outside its plane, which neither guard bytes nor a sanitizer see while it lies in the same picture.
#pragma once

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "imagelib/base/pixel_format.h"
#include "kelo/image.h"

namespace kelo {

template <class T>
struct PlaneOf {
  T* data = nullptr;
  int width = 0;  // samples a row
  int height = 0;
  ptrdiff_t pitch = 0;  // samples from one row to the next

  T* row(int y) const {
    assert(0 <= y && y < height);
    return data + y * pitch;
  }
  PlaneOf rows(int first, int end) const { return part(0, first, width, end - first); }
  PlaneOf part(int left, int top, int partWidth, int partHeight) const {
    assert(0 <= left && 0 <= partWidth && left + partWidth <= width);
    assert(0 <= top && 0 <= partHeight && top + partHeight <= height);
    return {data + top * pitch + left, partWidth, partHeight, pitch};
  }
  PlaneOf part(const VRECT& box) const { return part(box.left, box.top, box.right - box.left, box.bottom - box.top); }
  operator PlaneOf<const T>() const requires(!std::is_const_v<T>) { return {data, width, height, pitch}; }
};

// Copies the samples of a plane into one of the same size.
template <class T>
void copyPlane(const PlaneOf<T>& source, const PlaneOf<std::remove_const_t<T>>& destination) {
  if (source.data == destination.data) return;
  if (source.pitch == source.width && destination.pitch == source.width) {
    std::copy_n(source.data, source.pitch * source.height, destination.data);
  } else {
    for (int y = 0; y < source.height; ++y) std::copy_n(source.row(y), source.width, destination.row(y));
  }
}

// Sets every sample, and nothing between the rows.
template <class T>
void fillPlane(const PlaneOf<T>& plane, std::type_identity_t<T> value) {
  for (int y = 0; y < plane.height; ++y) std::fill_n(plane.row(y), plane.width, value);
}

using Plane = PlaneOf<uint8_t>;
using ConstPlane = PlaneOf<const uint8_t>;

inline Plane plane(const VBLK& block) { return {block.pu8Data, block.i32Width, block.i32Height, block.i32Pitch}; }

template <class T>
PlaneOf<T> planeOf(const VVAR& block) {
  return {static_cast<T*>(block.pData), block.i32Width, block.i32Height, block.i32Pitch};
}

// Plane `index` of an image as bytes: the width counts bytes, so an interleaved pixel counts several times.
inline Plane plane(const VImage& image, int index = 0) {
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  return {image.ppu8Plane[index], format.rowBytes(index, image.i32Width), format.rows(index, image.i32Height),
          pitchBytes(image, index)};
}

// Whether the image has a size, and every plane of its format an address and rows that fit its pitch.
inline bool hasPixels(const VImage& image) {
  if (image.i32Width < 1 || image.i32Height < 1) return false;
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  for (int i = 0; i < format.planes; ++i)
    if (!image.ppu8Plane[i] || pitchBytes(image, i) < format.rowBytes(i, image.i32Width)) return false;
  return true;
}

// The part of an image that starts at pixel (x, y); it shares the planes. Where chroma comes in pairs, x is even.
inline VImage imagePart(const VImage& image, int x, int y, int width, int height) {
  const PixelFormat& format = pixelFormat(image.u32PixelArrayFormat);
  VImage part = image;
  part.i32Width = width;
  part.i32Height = height;
  for (int i = 0; i < format.planes; ++i)
    part.ppu8Plane[i] += format.rows(i, y) * pitchBytes(image, i) + format.rowBytes(i, x);
  return part;
}

inline VImage imagePart(const VImage& image, const VRECT& box) {
  return imagePart(image, box.left, box.top, box.right - box.left, box.bottom - box.top);
}

// Without a last odd column or row, which chroma doesn't reach.
inline VImage evenPart(const VImage& image) {
  return imagePart(image, 0, 0, image.i32Width & ~1, image.i32Height & ~1);
}

// Copies the pixels between two images of one format and size.
inline void copyPlanes(const VImage& source, const VImage& target) {
  for (int i = 0; i < pixelFormat(source.u32PixelArrayFormat).planes; ++i)
    copyPlane(plane(source, i), plane(target, i));
}

}  // namespace kelo
