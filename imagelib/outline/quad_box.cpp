/*
 * Finds the box around a set of points whose sides run along a given axis instead of the
 * picture's. It turns the points until the axis is upright, takes their extent, widens it by the
 * given shares and turns the four corners back. Both turns are about the origin and cancel each
 * other, so no centre is needed.
 */
#include <algorithm>
#include <cmath>

#include "imagelib/base/result.h"
#include "imagelib/base/saturate.h"
#include "kelo/outline.h"

using namespace kelo;

namespace {

// Single precision throughout, so that corners on a whole pixel truncate as callers know it.
struct Rotation {
  float cosine, sine;

  explicit Rotation(float angle)
      : cosine(static_cast<float>(std::cos(double{angle}))), sine(static_cast<float>(std::sin(double{angle}))) {}
  float x(float px, float py) const { return cosine * px - sine * py; }
  float y(float px, float py) const { return sine * px + cosine * py; }
};

// The angle that turns the direction from the axis's lower end to its upper one straight up.
float uprightAngle(const int32_t* axis) {
  const auto x0 = static_cast<float>(axis[0]), y0 = static_cast<float>(axis[1]);
  const auto x1 = static_cast<float>(axis[2]), y1 = static_cast<float>(axis[3]);
  // Handled apart, since the slope would divide by zero.
  if (x0 == x1) return y0 > y1 ? 3.1415925f : 0;
  const auto slope = static_cast<float>(std::atan(double{(y0 - y1) / (x0 - x1)}));
  // The arctangent is the same for both directions of a line, so the order of the ends decides
  // between the two quarter turns.
  return static_cast<float>((x0 > x1 ? -1.5707963 : 1.5707963) - slope);
}

}  // namespace

int64_t CalcQuadVertexBox(void*, const int32_t* points, int32_t count, const int32_t* axis, int32_t* quad, float left,
                          float right, float top, float bottom) {
  if (!points || !axis || !quad) return kNullArgument;
  if (count < 1) return kInvalidValue;

  const float angle = uprightAngle(axis);
  const Rotation upright(angle), back(-angle);
  float minX = INFINITY, minY = INFINITY, maxX = -INFINITY, maxY = -INFINITY;
  for (int i = 0; i < count; ++i) {
    const auto px = static_cast<float>(points[2 * i]), py = static_cast<float>(points[2 * i + 1]);
    const float x = upright.x(px, py), y = upright.y(px, py);
    minX = std::min(minX, x);
    maxX = std::max(maxX, x);
    minY = std::min(minY, y);
    maxY = std::max(maxY, y);
  }

  const float width = maxX - minX, height = maxY - minY;
  // With x from 10 to 50, a left share of 0.25 moves the left side to 10 - 40 * 0.25 = 0.
  const float l = minX - width * left, r = maxX + width * right, t = minY - height * top, b = maxY + height * bottom;
  // Upper left, lower left, lower right, upper right, as seen with the axis upright; callers get
  // the corners in this order.
  const float corners[4][2] = {{l, t}, {l, b}, {r, b}, {r, t}};
  for (const auto& [x, y] : corners) {
    *quad++ = saturate<int32_t>(back.x(x, y));
    *quad++ = saturate<int32_t>(back.y(x, y));
  }
  return kOk;
}
