#include "engines/face_lrot/gradients.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kelo {
namespace {

constexpr int kDirections = 8, kCells = 4, kCell = 8;  // pixels a side
constexpr int kWindow = kCells * kCell;

using Cell = std::array<float, kDirections>;

// The direction of (x, y) in eighths of a full turn, from 0 to 8. Off by less than a quarter of a degree.
float turnOf(float x, float y) {
  const float width = std::abs(x), height = std::abs(y);
  const float slope = std::min(width, height) / std::max(std::max(width, height), 1.0f);
  float turn = slope * (1 + 0.3476f * (1 - slope));
  if (height > width) turn = 2 - turn;
  if (x < 0) turn = 4 - turn;
  return y < 0 ? 8 - turn : turn;
}

// The gradients of a row of the window, whose first pixel is `light`.
struct GradientRow {
  std::array<float, kWindow> strength, turn;

  GradientRow(const uint8_t* light, int pixels) {
    for (int x = 0; x < pixels; ++x) {
      const auto right = static_cast<float>(light[x + 1] - light[x - 1]);
      const auto down = static_cast<float>(light[x + kView] - light[x - kView]);
      strength[x] = std::sqrt(right * right + down * down);
      turn[x] = turnOf(right, down) + kDirections - 0.5f;  // the middle of the first direction is half an eighth
    }
  }
};

// Of length 1, with no gradient far above the others.
void normalise(std::array<float, kGradients>& gradients) {
  for (const float most : {0.2f, 1.0f}) {
    float square = 0;
    for (const float value : gradients) square += value * value;
    const float length = std::max(std::sqrt(square), 1e-6f);
    for (float& value : gradients) value = std::min(value / length, most);
  }
}

std::array<float, kGradients> gradientsAround(const EyeView& view, PointF point) {
  Cell cells[kCells + 2][kCells + 2] = {};  // with a border, which nobody reads
  const int left = static_cast<int>(point.x * kFine) - kWindow / 2, firstColumn = std::max(left, 1);
  const int top = static_cast<int>(point.y * kFine) - kWindow / 2;
  const int columns = std::min(left + kWindow, kView - 1) - firstColumn;
  // A pixel counts for the cells around it, the more the closer it is to their middle; so do directions.
  const auto cellAt = [](int pixel) { return (static_cast<float>(pixel) + 0.5f) / kCell + 0.5f; };
  for (int y = std::max(top, 1); y < std::min(top + kWindow, kView - 1); ++y) {
    const GradientRow gradients(&view.light[static_cast<size_t>(y * kView + firstColumn)], columns);
    const float row = cellAt(y - top);
    const int upper = static_cast<int>(row);
    const float down = row - static_cast<float>(upper);
    for (int x = 0; x < columns; ++x) {
      const float column = cellAt(x + firstColumn - left), turn = gradients.turn[x];
      const int before = static_cast<int>(column), direction = static_cast<int>(turn);
      const float right = column - static_cast<float>(before), further = turn - static_cast<float>(direction);
      const auto add = [&](Cell& cell, float share) {
        cell[direction % kDirections] += share * (1 - further);
        cell[(direction + 1) % kDirections] += share * further;
      };
      const float lower = gradients.strength[x] * down, higher = gradients.strength[x] * (1 - down);
      add(cells[upper][before], higher * (1 - right));
      add(cells[upper][before + 1], higher * right);
      add(cells[upper + 1][before], lower * (1 - right));
      add(cells[upper + 1][before + 1], lower * right);
    }
  }

  std::array<float, kGradients> result;
  auto next = result.begin();
  for (int row = 1; row <= kCells; ++row)
    for (int column = 1; column <= kCells; ++column) next = std::ranges::copy(cells[row][column], next).out;
  normalise(result);
  return result;
}

}  // namespace

float scoreGradients(const EyeView& view, std::span<const PointF> points, const int16_t* weights) {
  float sum = 0;
  for (const PointF point : points)
    for (const float gradient : gradientsAround(view, point)) sum += gradient * static_cast<float>(*weights++);
  return sum / 1024;
}

}  // namespace kelo
