/*
 * Fills a buffer with guard bytes wherever no pixel lies and finds later writes there by comparing
 * with the same value. A GuardedImage gives each plane of its format such a buffer and points its
 * image record at the first pixel, so the record is good only as long as the GuardedImage lives.
 */
#include "testing/guarded_image.h"

#include <algorithm>

namespace kelo::testing {
namespace {

constexpr uint8_t kUnwritten = 0xCD;
constexpr uint8_t kGuard = 0xA7;

}  // namespace

GuardedBytes::GuardedBytes(int64_t rowBytes, int rows, int64_t pitch)
    : rowBytes_(rowBytes), rows_(rows), pitch_(pitch), bytes_(new uint8_t[pitch * rows + 2 * kMargin]) {
  for (int64_t i = 0; i < pitch_ * rows_ + 2 * kMargin; ++i) bytes_[i] = isPixel(i) ? kUnwritten : kGuard;
}

bool GuardedBytes::isPixel(int64_t offset) const {
  const int64_t inside = offset - kMargin;
  // With 6 bytes a row and a pitch of 14, offset 64 + 5 is a pixel, 64 + 13 lies in the gap and 64
  // + 14 begins the next row.
  return inside >= 0 && inside < pitch_ * rows_ && inside % pitch_ < rowBytes_;
}

bool GuardedBytes::intact() const {
  for (int64_t i = 0; i < pitch_ * rows_ + 2 * kMargin; ++i)
    if (!isPixel(i) && bytes_[i] != kGuard) return false;
  return true;
}

GuardedImage::GuardedImage(uint32_t code, int width, int height, int gap) {
  const PixelFormat& format = pixelFormat(code);
  image_.u32PixelArrayFormat = code;
  image_.i32Width = width;
  image_.i32Height = height;
  for (int i = 0; i < format.planes; ++i) {
    const int rowBytes = format.rowBytes(i, width);
    const int pitch = rowBytes + gap;
    planes_.emplace_back(rowBytes, format.rows(i, height), pitch);
    image_.ppu8Plane[i] = planes_[i].data();
    // This format's pitch is recorded as half the bytes, so `pitch` must be even here, or the
    // halving would lose one.
    image_.pi32Pitch[i] = code == kPixelNV21_16 ? pitch / 2 : pitch;
  }
}

GuardedImage& GuardedImage::fillRandom(std::mt19937& random) {
  for (size_t i = 0; i < planes_.size(); ++i) testing::fillRandom(plane(image_, static_cast<int>(i)), random);
  return *this;
}

GuardedImage& GuardedImage::fill(int index, uint8_t value) {
  fillPlane(plane(image_, index), value);
  return *this;
}

bool GuardedImage::intact() const {
  return std::all_of(planes_.begin(), planes_.end(), [](const GuardedBytes& bytes) { return bytes.intact(); });
}

}  // namespace kelo::testing
