/*
 * Fits the points of a deformation into the frame. A start that lies outside is drawn back towards
 * the centre until it meets the edge, and its move is cut to half the room there. The corners
 * belong after all other points, since they may be placed around those already added.
 */
#include "engines/face_shape/frame_bounds.h"

#include <algorithm>
#include <array>
#include <utility>

namespace kelo {
namespace {

// How much of the way lies between 0 and the last pixel; it starts there.
float shareInside(float from, float to, float last) {
  // Needs a from that lies inside: from 100 to -50, the share is 100 / 150, which ends at 0.
  if (to < 0) return from / (from - to);
  return to > last ? (last - from) / (to - from) : 1;
}

}  // namespace

PointF FrameBounds::inside(PointF place) const {
  return {std::clamp(place.x, 0.0f, right_), std::clamp(place.y, 0.0f, bottom_)};
}

// Places outside don't count, so the result lies inside, as add needs for its centre.
PointF FrameBounds::middleOf(std::span<const PointF> places) const {
  PointF sum;
  int count = 0;
  for (const PointF place : places) {
    const PointF nearest = inside(place);
    if (nearest.x != place.x || nearest.y != place.y) continue;
    sum = sum + place;
    ++count;
  }
  return count == 0 ? PointF{right_ / 2, bottom_ / 2} : sum * (1 / static_cast<float>(count));
}

void FrameBounds::add(Deformation& deformation, PointF centre, PointF from, PointF to) const {
  const float share = std::min(shareInside(centre.x, from.x, right_), shareInside(centre.y, from.y, bottom_));
  // Clamping again takes back what rounding puts past the edge.
  const PointF start = inside(centre + (from - centre) * share);

  PointF move = to - from;
  const float room = roomAt(start) / 2;
  const float distance = length(move);
  if (distance > room) move = move * (room / distance);
  deformation.from.push_back(start);
  deformation.to.push_back(start + move);
}

void FrameBounds::addCorners(Deformation& deformation, const Upright& face, bool ofFrame) const {
  PointF low, high = {right_, bottom_};
  if (!ofFrame) {
    // Swapped bounds let the first point set both; otherwise low would stay at 0.
    std::swap(low, high);
    for (const auto [x, y] : deformation.from) {
      low = {std::min(low.x, x), std::min(low.y, y)};
      high = {std::max(high.x, x), std::max(high.y, y)};
    }
    const PointF margin = (high - low) * (1.0f / 32);
    low = inside(low - margin);
    high = inside(high + margin);
  }
  std::array<PointF, 4> corners = {{low, {low.x, high.y}, high, {high.x, low.y}}};
  // They start at the face's own left top.
  const auto first = std::ranges::min_element(corners, {}, [&](PointF corner) {
    const auto [x, y] = face(corner);
    return x + y;
  });
  // Rotating keeps the order around the box, and both lists get the same corners, so these don't
  // move.
  std::ranges::rotate(corners, first);
  for (std::vector<PointF>* points : {&deformation.from, &deformation.to})
    points->insert(points->end(), corners.begin(), corners.end());
}

}  // namespace kelo
