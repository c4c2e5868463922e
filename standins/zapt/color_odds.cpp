/*
 * Counts which colours the pixels of one label have, as a base for judging how well other pixels
 * fit it. Colors shrinks a frame to blocks and gives each block a colour and a cell in a cube of
 * colours. Palette counts the cells of the labelled blocks, separately for parts of the picture
 * and for the whole, and blurs the counts so that similar colours and nearby parts support each
 * other. Both number the blocks row by row, and the labels must follow the same order.
 */
#include "standins/zapt/color_odds.h"

#include <algorithm>

namespace kelo::zapt {
namespace {

float meanOfBlock(const ConstPlane& plane, int x, int y, int size) {
  return static_cast<float>(sumOfBlock(plane, x, y, size)) / static_cast<float>(255 * size * size);
}

}  // namespace

Colors::Colors(const UprightFrame& frame, int factor)
    : width_(frame.luma().width / factor), height_(frame.luma().height / factor) {
  constexpr float kNoColor = 128.0f / 255;
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      const float luma = meanOfBlock(frame.luma(), x, y, factor);
      // What is dark differs in less.
      const float scale = 1.8f / (luma + 0.15f);
      // Brightness bends so that dark tones get more room: 0 stays 0, 0.5 becomes 0.75 and 1 stays
      // 1. The other two values are 0.5 for gray and are stretched more the darker the block is, 6
      // times at a luma of 0.15.
      const std::array<float, 3> color = {1.5f * luma / (luma + 0.5f),
                                          0.5f + scale * (meanOfBlock(frame.red(), x, y, factor) - kNoColor),
                                          0.5f + scale * (meanOfBlock(frame.blue(), x, y, factor) - kNoColor)};
      int cell = 0;
      // The three values become digits of one number with base kSide, brightness first. Stretched
      // values can leave 0..1, and 1 itself would give kSide, so digits are clamped.
      for (const float value : color) cell = cell * kSide + std::clamp(static_cast<int>(value * kSide), 0, kSide - 1);
      colors_.push_back(color);
      cells_.push_back(cell);
    }
  }
}

Palette::Palette(const Colors& colors, const std::vector<uint8_t>& labels, uint8_t label)
    : colors_(colors), here_(size_t{1} * kParts * kParts * Colors::kCells), everywhere_(Colors::kCells) {
  // Starts at 1, so a label without pixels doesn't divide by 0. With 99 pixels the shares in
  // everywhere_ add up to 0.99, while here_ keeps plain counts.
  float total = 1;
  for (size_t i = 0; i < colors.size(); ++i) {
    if (labels[i] != label) continue;
    const int x = static_cast<int>(i % colors.width()) * kParts / colors.width();
    const int y = static_cast<int>(i / colors.width()) * kParts / colors.height();
    ++here_[(y * kParts + x) * Colors::kCells + colors.cell(i)];
    ++total;
  }
  for (size_t i = 0; i < here_.size(); ++i) everywhere_[i % Colors::kCells] += here_[i] / total;
  int step = 1;
  for (; step < Colors::kCells; step *= Colors::kSide) {
    spread(here_, step, Colors::kSide);
    spread(everywhere_, step, Colors::kSide);
  }
  // The loop has left step at the size of a whole cube, which is the distance to the next part in
  // a row; kParts times that leads to the next row.
  spread(here_, step, kParts);
  spread(here_, step * kParts, kParts);
}

float Palette::here(size_t i) const {
  const auto place = [](size_t pixel, int size) {
    // Measures in parts from centre to centre. The upper limit lies just below kParts - 1, so that
    // the part to the right and the one below still exist for the blend.
    return std::clamp((static_cast<float>(pixel) + 0.5f) * kParts / static_cast<float>(size) - 0.5f, 0.0f,
                      kParts - 1.001f);
  };
  const float x = place(i % colors_.width(), colors_.width()), y = place(i / colors_.width(), colors_.height());
  const int column = static_cast<int>(x), row = static_cast<int>(y);
  const float right = x - static_cast<float>(column), below = y - static_cast<float>(row);
  const float* part = &here_[(row * kParts + column) * Colors::kCells + colors_.cell(i)];
  const float* next = part + kParts * Colors::kCells;
  // Blends the counts of the four nearest parts, so the result doesn't jump where one part ends.
  const float top = part[0] + (part[Colors::kCells] - part[0]) * right;
  const float bottom = next[0] + (next[Colors::kCells] - next[0]) * right;
  return top + (bottom - top) * below;
}

// Each count over its neighbours along one side of the cube.
void Palette::spread(std::vector<float>& counts, int step, int side) const {
  // Neighbours are read from the copy, as those before i have been overwritten already.
  const std::vector<float> old = counts;
  for (int i = 0; i < std::ssize(counts); ++i) {
    const int place = i / step % side;
    // At an edge a count stands in for its missing neighbour, which keeps the total: 0, 4, 0
    // becomes 1, 2, 1, and 4, 0, 0 becomes 3, 1, 0.
    counts[i] = old[i] / 2 + (old[place > 0 ? i - step : i] + old[place < side - 1 ? i + step : i]) / 4;
  }
}

}  // namespace kelo::zapt
