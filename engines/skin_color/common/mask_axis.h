#pragma once

#include <algorithm>
#include <cstdint>

namespace kelo {

// Where a mask of any size holds the pixels of its frame, on one axis. Bands of a frame ask with the frame's own rows.
class MaskAxis {
 public:
  MaskAxis(int maskSize, int frameSize) : step_((int64_t{maskSize} << 15) / frameSize), last_(maskSize - 1) {}
  int operator()(int position) const { return static_cast<int>(std::min<int64_t>((position * step_) >> 15, last_)); }

 private:
  int64_t step_;
  int last_;
};

}  // namespace kelo
