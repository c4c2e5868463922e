#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "kelo/image.h"

namespace kelo {

// Where a mask of another size holds a picture's pixels. The mask's scale is taken as the nearest power of two.
class MaskLevel {
 public:
  static constexpr int kFullSize = 8;

  MaskLevel(const VBLK& mask, int width) : mask_(mask) {
    const uint64_t ratio = width > 0 ? (uint64_t(mask.i32Width) << kFullSize) / width : 0;
    level_ = std::bit_width(ratio * ratio) / 2;  // the binary logarithm, rounded to nearest
  }

  int level() const { return level_; }
  int column(int x) const { return at(x, mask_.i32Width); }
  const uint8_t* row(int y) const { return mask_.pu8Data + int64_t{at(y, mask_.i32Height)} * mask_.i32Pitch; }

 private:
  int at(int64_t position, int size) const {
    return static_cast<int>(std::clamp<int64_t>((position << level_) >> kFullSize, 0, size - 1));
  }

  const VBLK& mask_;
  int level_;
};

}  // namespace kelo
