#include "engines/face_shape/upright.h"

namespace kelo {
namespace {

PointF meanOf(std::span<const PointF> points, const int (&indices)[4]) {
  PointF sum;
  for (const int i : indices) sum = sum + points[i];
  return sum * 0.25f;
}

}  // namespace

Upright::Upright(std::span<const PointF> outline) : mouth_(meanOf(outline, {75, 78, 81, 84})) {
  const PointF toEyes = meanOf(outline, {39, 45, 51, 57}) - mouth_;
  const float distance = length(toEyes);
  up_ = distance > 0 ? toEyes * (1 / distance) : PointF{0, -1};
}

}  // namespace kelo
