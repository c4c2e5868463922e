#include <algorithm>
#include <array>
#include <cstdint>

#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "kelo/filters.h"

using namespace kelo;

namespace {

constexpr int64_t kNothingUnderMask = -100;
constexpr uint8_t kCovered = 128;  // the least mask value that counts

class Histogram {
 public:
  void add(uint8_t value) {
    ++bins_[value];
    ++count_;
  }
  int64_t count() const { return count_; }

  // The smallest value that half of all values don't exceed; 0 for fewer than two.
  uint8_t median() const {
    if (count_ < 2) return 0;
    int64_t below = 0;
    int value = 0;
    while ((below += bins_[value]) < count_ / 2) ++value;
    return static_cast<uint8_t>(value);
  }

 private:
  std::array<int64_t, 256> bins_ = {};
  int64_t count_ = 0;
};

}  // namespace

uint8_t VFindMidVal_U8(const uint8_t* values, int64_t count) {
  Histogram histogram;
  for (int64_t i = 0; values && i < count; ++i) histogram.add(values[i]);
  return histogram.median();
}

int64_t VFindMidColorWithMask(const VImage* image, const VBLK* mask, uint32_t* colour) {
  if (!image || !mask || !colour || !mask->pu8Data) return kNullArgument;
  if (mask->i32Width < 1 || mask->i32Height < 1) return kInvalidValue;
  if (image->u32PixelArrayFormat != kPixelNV21) return kFormatMismatch;

  const Plane luma = plane(*image), chroma = plane(*image, 1), covered = plane(*mask);
  const float scaleX = static_cast<float>(image->i32Width) / static_cast<float>(covered.width);
  const float scaleY = static_cast<float>(image->i32Height) / static_cast<float>(covered.height);
  Histogram y, u, v;
  for (int row = 0; row < covered.height; ++row) {
    const int imageRow = std::min(static_cast<int>(scaleY * static_cast<float>(row)), luma.height - 1);
    const uint8_t *lumaRow = luma.row(imageRow), *chromaRow = chroma.row(imageRow / 2);
    for (int x = 0; x < covered.width; ++x) {
      if (covered.row(row)[x] < kCovered) continue;
      const int column = std::min(static_cast<int>(scaleX * static_cast<float>(x)), luma.width - 1);
      y.add(lumaRow[column]);
      v.add(chromaRow[column / 2 * 2]);
      u.add(chromaRow[column / 2 * 2 + 1]);
    }
  }
  *colour = static_cast<uint32_t>(y.median() << 16 | u.median() << 8 | v.median());
  return y.count() ? int64_t{kOk} : kNothingUnderMask;
}
