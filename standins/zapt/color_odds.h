// How common colours are in a picture and in each part of it.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "standins/zapt/upright_frame.h"

namespace kelo::zapt {

// Brightness and two colour differences, from 0 to 1, of a reduced frame. They also fall into the cells of a cube.
class Colors {
 public:
  static constexpr int kSide = 16, kCells = kSide * kSide * kSide;

  Colors(const UprightFrame& frame, int factor);

  int width() const { return width_; }
  int height() const { return height_; }
  size_t size() const { return colors_.size(); }
  int cell(size_t i) const { return cells_[i]; }
  float distance(size_t a, size_t b) const {  // squared
    float sum = 0;
    for (int c = 0; c < 3; ++c) sum += (colors_[a][c] - colors_[b][c]) * (colors_[a][c] - colors_[b][c]);
    return sum;
  }

 private:
  int width_, height_;
  std::vector<std::array<float, 3>> colors_;
  std::vector<int> cells_;
};

class Palette {
 public:
  // Counts the colours of the pixels with this label.
  Palette(const Colors& colors, const std::vector<uint8_t>& labels, uint8_t label);

  // The colour's share of all these pixels.
  float everywhere(size_t i) const { return everywhere_[colors_.cell(i)]; }
  // How many of them there are around here.
  float here(size_t i) const;

 private:
  static constexpr int kParts = 8;

  void spread(std::vector<float>& counts, int step, int side) const;

  const Colors& colors_;
  std::vector<float> here_, everywhere_;
};

}  // namespace kelo::zapt
