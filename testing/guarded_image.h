// Images and blocks whose rows have gaps and whose buffers have guard bytes all round, so that a test sees every byte
// written outside the pixels.
#pragma once

#include <cstdint>
#include <memory>
#include <random>
#include <vector>

#include "imagelib/base/plane.h"
#include "kelo/image.h"

namespace kelo::testing {

// One plane of bytes inside a guarded buffer.
class GuardedBytes {
 public:
  GuardedBytes(int64_t rowBytes, int rows, int64_t pitch);

  uint8_t* data() const { return bytes_.get() + kMargin; }
  // False when a byte between the rows or around them has changed.
  bool intact() const;

 private:
  static constexpr int64_t kMargin = 64;
  bool isPixel(int64_t offset) const;

  int64_t rowBytes_;
  int rows_;
  int64_t pitch_;
  std::unique_ptr<uint8_t[]> bytes_;  // exactly as long as needed, so that the address sanitizer guards the ends too
};

class GuardedImage {
 public:
  // `gap` bytes follow each row. Samples start as 0xCD, so that an unwritten one shows.
  GuardedImage(uint32_t format, int width, int height, int gap = 8);

  VImage* get() { return &image_; }
  VImage& operator*() { return image_; }
  VImage* operator->() { return &image_; }
  GuardedImage& fillRandom(std::mt19937& random);
  GuardedImage& fill(int plane, uint8_t value);
  bool intact() const;

 private:
  VImage image_ = {};
  std::vector<GuardedBytes> planes_;
};

// A block of any element type; `get()` gives the record of the element's own family.
template <class T>
class GuardedBlock {
 public:
  GuardedBlock(int width, int height, int gap = 3)
      : bytes_(width * int64_t{sizeof(T)}, height, (width + gap) * int64_t{sizeof(T)}),
        record_{reinterpret_cast<T*>(bytes_.data()), width + gap, width, height} {}

  auto* get() { return &record_; }
  PlaneOf<T> plane() const {
    return {reinterpret_cast<T*>(bytes_.data()), record_.i32Width, record_.i32Height, record_.i32Pitch};
  }
  T& at(int x, int y) const { return plane().row(y)[x]; }
  bool intact() const { return bytes_.intact(); }

 private:
  GuardedBytes bytes_;
  std::conditional_t<sizeof(T) == 1, VBLK, VVAR> record_;
};

template <class T>
void fillRandom(const PlaneOf<T>& plane, std::mt19937& random) {
  for (int y = 0; y < plane.height; ++y)
    for (int x = 0; x < plane.width; ++x) plane.row(y)[x] = static_cast<T>(random());
}

template <class A, class B>
bool samePixels(const PlaneOf<A>& a, const PlaneOf<B>& b) {
  if (a.width != b.width || a.height != b.height) return false;
  for (int y = 0; y < a.height; ++y)
    if (!std::equal(a.row(y), a.row(y) + a.width, b.row(y))) return false;
  return true;
}

// All planes of two images of one format and size.
inline bool samePicture(const VImage& a, const VImage& b) {
  for (int i = 0; i < pixelFormat(a.u32PixelArrayFormat).planes; ++i)
    if (!samePixels(plane(a, i), plane(b, i))) return false;
  return true;
}

// The largest difference between two planes of one size.
template <class A, class B>
int largestDifference(const PlaneOf<A>& a, const PlaneOf<B>& b) {
  int largest = 0;
  for (int y = 0; y < a.height; ++y)
    for (int x = 0; x < a.width; ++x)
      largest = std::max(largest, std::abs(static_cast<int>(a.row(y)[x]) - static_cast<int>(b.row(y)[x])));
  return largest;
}

}  // namespace kelo::testing
