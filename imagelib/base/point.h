// A place in a picture. Pixel (x, y) covers the square from its own corner (x, y) to (x + 1, y + 1).
#pragma once

#include <cmath>

namespace kelo {

struct PointF {
  float x = 0;
  float y = 0;

  friend constexpr PointF operator+(PointF a, PointF b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr PointF operator-(PointF a, PointF b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr PointF operator*(PointF a, float factor) { return {a.x * factor, a.y * factor}; }
};

inline float length(PointF a) { return std::sqrt(a.x * a.x + a.y * a.y); }

// Twice the area of a triangle; its sign says which way round the corners lie.
inline float doubleArea(PointF a, PointF b, PointF c) { return (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y); }

}  // namespace kelo
