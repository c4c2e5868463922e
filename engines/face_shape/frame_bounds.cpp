#include "engines/face_shape/frame_bounds.h"

#include <algorithm>

namespace kelo {
namespace {

// How much of the way lies between 0 and the last pixel; it starts there.
float shareInside(float from, float to, float last) {
  if (to < 0) return from / (from - to);
  return to > last ? (last - from) / (to - from) : 1;
}

}  // namespace

PointF FrameBounds::clamped(PointF place) const {
  return {std::clamp(place.x, 0.0f, right_), std::clamp(place.y, 0.0f, bottom_)};
}

void FrameBounds::add(Deformation& deformation, PointF centre, PointF from, PointF to) const {
  const PointF start = clamped(centre), way = from - start;
  const float share = std::min(shareInside(start.x, from.x, right_), shareInside(start.y, from.y, bottom_));
  const PointF inside = clamped(start + way * share);

  PointF move = to - from;
  const float room = std::min({inside.x, inside.y, right_ - inside.x, bottom_ - inside.y}) / 2;
  const float distance = length(move);
  if (distance > room) move = move * (room / distance);
  deformation.from.push_back(inside);
  deformation.to.push_back(inside + move);
}

void FrameBounds::addCorners(Deformation& deformation) const {
  for (const PointF corner : {PointF{0, 0}, {0, bottom_}, {right_, bottom_}, {right_, 0}}) {
    deformation.from.push_back(corner);
    deformation.to.push_back(corner);
  }
}

}  // namespace kelo
