/*
 * Stretches a mask of weights over a frame and gives the rows of one part of it. The constructor
 * works out once which mask columns and weight each pixel takes; row() then has two mask rows
 * widened by enlarge() and blends them. lines_ points into memory_, whose vectors start as copies
 * of row_, so the order of these members matters.
 */
#include "imagelib/resize/mask_rows.h"

#include <algorithm>
#include <new>

namespace kelo {

MaskRows::MaskRows(ConstPlane mask, const FramePart& part)
    : mask_(mask),
      top_(part.top),
      frameHeight_(part.frameHeight),
      width_(part.width),
      down_(mask_.height, part.frameHeight),
      products_(static_cast<size_t>(width_) + ByteLine::kSlack),
      row_(static_cast<size_t>(width_)),
      memory_{{row_, true}, {row_, true}},
      lines_(&memory_[0], &memory_[1]) {
  if (width_ == 0) return;
  if (!across_.create(nullptr, width_, mask_.width > 1 ? 1 : 0, mask_.width)) throw std::bad_alloc();
  const CentreAxis axis(mask_.width, part.frameWidth);
  for (int x = 0; x < width_; ++x) {
    // In 64 bits even a left edge of INT32_MAX can't overflow here; the clamp then repeats the
    // frame's edge, so the frame must be at least 1 wide.
    const int64_t place = part.left + int64_t{x} * part.step;  // callers may have any landmarks
    const Tap tap = pairOf(axis(static_cast<int>(std::clamp<int64_t>(place, 0, part.frameWidth - 1))), mask_.width);
    across_.set(x, tap.first, tap.weight);
  }
  across_.prepare();
}

void MaskRows::enlarge(int maskRow, Line& line) {
  const uint8_t* samples = mask_.row(maskRow);
  uint8_t any = 0;
  for (int x = 0; x < mask_.width; ++x) any |= samples[x];
  line.isEmpty = any == 0;
  if (line.isEmpty) {
    // Needed although the line is marked empty, since row() may blend it with one that isn't.
    std::ranges::fill(line.weights, uint8_t{0});
    return;
  }
  across_.resample(samples, products_.data());
  uint8_t* __restrict out = line.weights.data();
  const uint16_t* __restrict products = products_.data();
  const int width = width_;
  for (int x = 0; x < width; ++x) out[x] = static_cast<uint16_t>(products[x] + 128) >> 8;
}

const uint8_t* MaskRows::row(int y) {
  const auto [upper, lower, weight] =
      down_(static_cast<int>(std::clamp<int64_t>(int64_t{top_} + y, 0, frameHeight_ - 1)));
  lines_.moveTo(upper, lower, [this](int maskRow, Line* line) { enlarge(maskRow, *line); });
  if (lines_.upper()->isEmpty && lines_.lower()->isEmpty) return nullptr;
  uint8_t* __restrict out = row_.data();
  const uint8_t* __restrict above = lines_.upper()->weights.data();
  const uint8_t* __restrict below = lines_.lower()->weights.data();
  const int width = width_;
  uint8_t any = 0;
  for (int x = 0; x < width; ++x) {
    // The most is 255 * 256 + 128 = 65408, which fits 16 bits. A 1 above a 0 at weight 200 gives
    // 56 + 128 = 184, so 0: rounding can empty a row too, hence the second test.
    out[x] = static_cast<uint16_t>(above[x] * (256 - weight) + below[x] * weight + 128) >> 8;
    any |= out[x];
  }
  return any ? out : nullptr;
}

void copyWeights(ConstPlane mask, const FramePart& part, const Plane& weights) {
  MaskRows rows(mask, part);
  for (int y = 0; y < weights.height; ++y) {
    // MaskRows applies the step only along a row, so rows are stepped here. A null row must still
    // overwrite the target with zeros.
    if (const uint8_t* row = rows.row(y * part.step))
      std::copy_n(row, weights.width, weights.row(y));
    else
      std::fill_n(weights.row(y), weights.width, uint8_t{0});
  }
}

}  // namespace kelo
