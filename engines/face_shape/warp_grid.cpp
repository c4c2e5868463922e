/*
 * Lays a grid of nodes over a frame and moves a place by the weighted moves of the three nodes
 * around it. `from` holds the nodes at rest and `to` where callers put them; their difference is
 * the move that operator() spreads with the shares from around(). The constructor divides by the
 * number of cells, so a frame has to pass check() first. unfold() scales down what is in `to`, so
 * it belongs after the nodes are set.
 */
#include "engines/face_shape/warp_grid.h"

#include <algorithm>
#include <cmath>

namespace kelo {
namespace {

constexpr int kMostNodes = 101;  // along the longer side
constexpr int kFewestNodes = 3;
constexpr int kSmallestCell = 2;        // in pixels
constexpr float kSmallestShare = 0.1f;  // of a cell that is left of it

// The shorter side gets nodes in proportion, which keeps cells nearly square: 3000 beside 4000
// gives 0.75 * 101 + 0.5 = 76.25, so 76 nodes.
int nodesAlong(int side, int otherSide) {
  if (side >= otherSide) return kMostNodes;
  return static_cast<int>(static_cast<float>(side) / static_cast<float>(otherSide) * kMostNodes + 0.5f);
}

}  // namespace

Status WarpGrid::check(int width, int height) {
  const int shorter = std::min(width, height), nodes = nodesAlong(shorter, std::max(width, height));
  if (shorter < 1 || nodes < kFewestNodes) return Cause::kInvalid;
  return shorter < kSmallestCell * (nodes - 1) ? Cause::kUnsupported : Cause::kNone;
}

WarpGrid::WarpGrid(int width, int height)
    : columns_(nodesAlong(width, height)),
      rows_(nodesAlong(height, width)),
      right_(static_cast<float>(width - 1)),
      bottom_(static_cast<float>(height - 1)),
      cell_{right_ / static_cast<float>(columns_ - 1), bottom_ / static_cast<float>(rows_ - 1)} {
  const size_t nodes = size_t{1} * columns_ * rows_;
  from.reserve(nodes);
  triangles.reserve(6 * nodes);
  for (int row = 0; row < rows_; ++row) {
    for (int column = 0; column < columns_; ++column) {
      // Rounding in the product could put the last node just past the last pixel, hence the limit.
      from.push_back({std::min(static_cast<float>(column) * cell_.x, right_),
                      std::min(static_cast<float>(row) * cell_.y, bottom_)});
      if (row == rows_ - 1 || column == columns_ - 1) continue;
      const auto corner = static_cast<uint32_t>(row * columns_ + column), below = corner + columns_;
      // Both triangles share the diagonal from the upper left to the lower right. around() chooses
      // its nodes by the same diagonal, and isFolded() reads these six indices by position.
      triangles.insert(triangles.end(), {corner, corner + 1, below + 1, corner, below, below + 1});
    }
  }
  to = from;
}

std::array<WarpGrid::Corner, 3> WarpGrid::around(PointF place) const {
  const float x = std::clamp(place.x, 0.0f, right_) / cell_.x, y = std::clamp(place.y, 0.0f, bottom_) / cell_.y;
  // A place on the right or lower edge belongs to the last cell, with an offset of 1, as no cell
  // begins there.
  const int column = std::min(static_cast<int>(x), columns_ - 2), row = std::min(static_cast<int>(y), rows_ - 2);
  const float toRight = x - static_cast<float>(column), toBottom = y - static_cast<float>(row);
  const int corner = row * columns_ + column;
  // The shares add up to 1. With toRight 0.7 and toBottom 0.2 the upper left node gets 0.3, the
  // upper right 0.5 and the lower right 0.2.
  return {{{corner, 1 - std::max(toRight, toBottom)},
           {toRight > toBottom ? corner + 1 : corner + columns_, std::abs(toRight - toBottom)},
           {corner + columns_ + 1, std::min(toRight, toBottom)}}};
}

PointF WarpGrid::operator()(PointF place) const {
  PointF moved = place;
  // A place outside the frame gets the shares of the nearest place on its edge, and so moves along
  // with it.
  for (const auto& [node, share] : around(place)) moved = moved + (to[node] - from[node]) * share;
  return moved;
}

bool WarpGrid::isFolded(float strength) const {
  const auto place = [&](uint32_t node) { return from[node] + (to[node] - from[node]) * strength; };
  // Each cross product below is twice the signed area of a triangle. At rest it is one whole cell;
  // it turns negative when the triangle flips over.
  const float smallest = kSmallestShare * cell_.x * cell_.y;
  for (size_t i = 0; i < triangles.size(); i += 6) {
    const PointF a = place(triangles[i]), right = place(triangles[i + 1]) - a, across = place(triangles[i + 2]) - a;
    const PointF below = place(triangles[i + 4]) - a;
    if (right.x * across.y - right.y * across.x < smallest || across.x * below.y - across.y * below.x < smallest)
      return true;
  }
  return false;
}

void WarpGrid::unfold() {
  if (!isFolded(1)) return;
  // Halving steps search for the strength: it starts at 0, where the grid is at rest, and grows
  // only to values that passed the check. If moves fold above 0.3, it goes 0.25, then 0.28125 and
  // so on.
  float strength = 0;
  for (float step = 0.5f; step > 0.0001f; step /= 2)
    if (!isFolded(strength + step)) strength += step;
  for (size_t i = 0; i < to.size(); ++i) to[i] = from[i] + (to[i] - from[i]) * strength;
}

}  // namespace kelo
