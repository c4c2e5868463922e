// Places in a picture. Pixel (x, y) covers the square from its own corner (x, y) to (x + 1, y + 1).
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <span>

#include "imagelib/base/saturate.h"
#include "kelo/image.h"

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

struct Pixel {
  int32_t x;
  int32_t y;

  friend bool operator==(const Pixel&, const Pixel&) = default;
};
static_assert(sizeof(Pixel) == 2 * sizeof(int32_t));

using PixelSpan = std::span<const Pixel>;

constexpr PointF placeOf(Pixel pixel) { return {static_cast<float>(pixel.x), static_cast<float>(pixel.y)}; }
// The nearest.
inline Pixel pixelOf(PointF place) {
  return {saturate<int32_t>(std::floor(place.x + 0.5f)), saturate<int32_t>(std::floor(place.y + 0.5f))};
}

// Points as exported functions get them, in pairs (x, y).
inline PixelSpan pointsOf(const int32_t* pairs, int64_t count) {
  return {reinterpret_cast<const Pixel*>(pairs), static_cast<size_t>(std::max<int64_t>(count, 0))};
}

// Right and bottom are those of the outermost points.
inline VRECT boxOf(PixelSpan points) {
  VRECT box = {points[0].x, points[0].y, points[0].x, points[0].y};
  for (const auto [x, y] : points)
    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
  return box;
}

inline VRECT boxAround(const VRECT& a, const VRECT& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// Where a box comes to lie if `to` moves the middles of its sides.
template <class To>
VRECT movedBox(const VRECT& box, const To& to) {
  const int x = std::midpoint(box.left, box.right), y = std::midpoint(box.top, box.bottom);
  return {to(Pixel{box.left, y}).x, to(Pixel{x, box.top}).y, to(Pixel{box.right, y}).x, to(Pixel{x, box.bottom}).y};
}

inline int widthOf(const VRECT& box) { return box.right - box.left; }
inline int heightOf(const VRECT& box) { return box.bottom - box.top; }
inline int largerSide(const VRECT& box) { return std::max(widthOf(box), heightOf(box)); }

}  // namespace kelo
