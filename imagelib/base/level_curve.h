// The curves that strengths and colours follow.
#pragma once

#include <array>
#include <cmath>
#include <initializer_list>

#include "imagelib/base/point.h"

namespace kelo {

// Straight from point to point, level before the first and after the last.
inline float along(std::initializer_list<PointF> points, float x) {
  const PointF* from = points.begin();
  if (x <= from->x) return from->y;
  for (const PointF* to = from + 1; to != points.end(); from = to++)
    if (x <= to->x) return from->y + (to->y - from->y) * (x - from->x) / (to->x - from->x);
  return from->y;
}

// 0 to 1, half at the middle.
inline double logistic(double value, double middle, double steepness) {
  return 1 / (1 + std::exp(-steepness * (value - middle)));
}
inline float rising(double value, double middle, double steepness) {
  return static_cast<float>(logistic(value, middle, steepness));
}

struct Parabola {
  float square = 0, slope = 0, constant = 0;
  constexpr float operator()(float x) const { return (square * x + slope) * x + constant; }
};

// A smooth curve through points from left to right: a parabola between each two, all of them meeting with one slope.
// The slope at one of the points is given.
template <size_t kPoints>
std::array<Parabola, kPoints - 1> smoothThrough(const std::array<PointF, kPoints>& points, size_t given, float slope) {
  std::array<Parabola, kPoints - 1> pieces;
  const auto lead = [&](size_t piece, PointF from, PointF to, double start) {
    const double width = double{to.x} - from.x;
    const double square = (double{to.y} - from.y - start * width) / (width * width);
    const double atZero = start - 2 * square * from.x;
    pieces[piece] = {static_cast<float>(square), static_cast<float>(atZero),
                     static_cast<float>(from.y - (square * from.x + atZero) * from.x)};
    return start + 2 * square * width;
  };
  double next = slope;
  for (size_t i = given; i + 1 < kPoints; ++i) next = lead(i, points[i], points[i + 1], next);
  next = slope;
  for (size_t i = given; i > 0; --i) next = lead(i - 1, points[i], points[i - 1], next);
  return pieces;
}

}  // namespace kelo
