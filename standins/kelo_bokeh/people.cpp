/*
 * Turns a mask of the whole photo and a matte of a box in it into shares from 0 to 1. The mask
 * becomes floats at once, while the matte's bytes are converted as row() reads them. row()
 * stretches the mask and lets the matte replace it inside the box; halved() averages such rows,
 * but coarse() goes by the mask alone.
 */
#include "standins/kelo_bokeh/people.h"

#include <algorithm>

namespace kelo::bokeh {

People::People(const VImage& mask, const VImage& matte, const VRECT& matteBox, int width, int height)
    : width_(width), height_(height), mask_(1, 1, 1), box_(matteBox) {
  if (mask.ppu8Plane[0]) {
    const ConstPlane samples = plane(mask);
    mask_ = Field(samples.width, samples.height, 1);
    for (int y = 0; y < samples.height; ++y)
      std::transform(samples.row(y), samples.row(y) + samples.width, mask_.row(y),
                     [](uint8_t sample) { return 1 - static_cast<float>(sample) / 255; });
  }
  if (matte.ppu8Plane[0]) matte_ = plane(matte);
}

void People::row(int y, std::vector<float>& shares) const {
  stretchedRow(mask_, y, width_, height_, shares);
  if (!matte_.data || y < box_.top || y >= box_.bottom) return;
  // Rounds down to a sample, so the last row of 100 falls on row 49 of a matte of 50, never past
  // its end. 64 bits keep the product from overflowing.
  const auto onMatte = [](int64_t at, int size, int matteSize) { return static_cast<int>(at * matteSize / size); };
  const uint8_t* row = matte_.row(onMatte(y - box_.top, box_.bottom - box_.top, matte_.height));
  const int boxWidth = box_.right - box_.left;
  // The box may reach beyond the photo: with its left edge at -10, pixel 0 takes what belongs to
  // column 10 of the box.
  for (int x = std::max(box_.left, 0); x < std::min(box_.right, width_); ++x) {
    const int column = boxWidth == matte_.width ? x - box_.left : onMatte(x - box_.left, boxWidth, matte_.width);
    shares[x] = static_cast<float>(row[column]) / 255;
  }
}

Field People::halved(Threads threads) const {
  Field half((width_ + 1) / 2, (height_ + 1) / 2, 1);
  parallelRows(threads, half.height, 1, [&](int first, int end) {
    std::vector<float> top, bottom;
    for (int y = first; y < end; ++y) {
      row(2 * y, top);
      row(std::min(2 * y + 1, height_ - 1), bottom);
      float* out = half.row(y);
      for (int x = 0; x < half.width; ++x) {
        // An odd last column counts twice: at a width of 5, the third pixel takes column 4 as both
        // left and right.
        const int left = 2 * x, right = std::min(2 * x + 1, width_ - 1);
        out[x] = (top[left] + top[right] + bottom[left] + bottom[right]) / 4;
      }
    }
  });
  return half;
}

Field People::coarse(int width, int height) const {
  Field field(width, height, 1);
  std::vector<float> shares;
  for (int y = 0; y < height; ++y) {
    stretchedRow(mask_, y, width, height, shares);
    std::ranges::copy(shares, field.row(y));
  }
  return field;
}

}  // namespace kelo::bokeh
