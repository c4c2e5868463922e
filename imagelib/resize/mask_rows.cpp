#include "imagelib/resize/mask_rows.h"

#include <algorithm>

namespace kelo {

MaskRows::MaskRows(ConstPlane mask, const FramePart& part)
    : mask_(mask),
      top_(part.top),
      frameHeight_(part.frameHeight),
      width_(part.width),
      down_(mask_.height, part.frameHeight),
      columns_(width_),
      memory_(size_t{3} * width_),
      lines_(memory_.data(), memory_.data() + width_) {
  const CentreAxis across(mask_.width, part.frameWidth);
  for (int x = 0; x < width_; ++x) columns_[x] = across(std::clamp(part.left + x * part.step, 0, part.frameWidth - 1));
}

void MaskRows::enlarge(int maskRow, uint8_t* line) const {
  const uint8_t* __restrict samples = mask_.row(maskRow);
  const Tap* __restrict columns = columns_.data();
  uint8_t* __restrict out = line;
  for (int x = 0, width = width_; x < width; ++x) {
    const auto [first, second, weight] = columns[x];
    out[x] = static_cast<uint8_t>((samples[first] * (256 - weight) + samples[second] * weight + 128) >> 8);
  }
}

const uint8_t* MaskRows::row(int y) {
  const auto [upper, lower, weight] = down_(std::clamp(top_ + y, 0, frameHeight_ - 1));
  lines_.moveTo(upper, lower, [this](int maskRow, uint8_t* line) { enlarge(maskRow, line); });
  uint8_t* __restrict out = memory_.data() + 2 * width_;
  const uint8_t* __restrict above = lines_.upper();
  const uint8_t* __restrict below = lines_.lower();
  const int width = width_;
  uint8_t any = 0;
  for (int x = 0; x < width; ++x) {
    out[x] = static_cast<uint16_t>(above[x] * (256 - weight) + below[x] * weight + 128) >> 8;
    any |= out[x];
  }
  return any ? out : nullptr;
}

void copyWeights(ConstPlane mask, const FramePart& part, const Plane& weights) {
  MaskRows rows(mask, part);
  for (int y = 0; y < weights.height; ++y) {
    if (const uint8_t* row = rows.row(y))
      std::copy_n(row, weights.width, weights.row(y));
    else
      std::fill_n(weights.row(y), weights.width, uint8_t{0});
  }
}

}  // namespace kelo
