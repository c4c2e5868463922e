/*
 * Carries a template from its own points to those of a face in two ways. For soft masks,
 * layTemplate has a placed block warped, which fuse then combines with the picture's mask. For
 * labels, layLabels draws into the mask itself, triangle by triangle, and copies single template
 * pixels. Both need the target's points in the order of the mesh, as the same indices serve both.
 */
#include "face_model/template_mesh.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/saturate.h"
#include "imagelib/warp/delaunay.h"

namespace kelo {
namespace {

template <class Combine>
void combineRows(ConstPlane from, Plane to, Combine combine) {
  for (int y = 0; y < to.height; ++y) {
    const uint8_t* in = from.row(y);
    uint8_t* out = to.row(y);
    for (int x = 0; x < to.width; ++x) out[x] = combine(in[x], out[x]);
  }
}

using Corners = std::array<OutlinePoint, 3>;

// Takes pixels of one triangle to their places in another.
class Affine {
 public:
  // Solves for the two slopes and the offset of each coordinate. From (0, 0), (2, 0), (0, 2) to
  // (0, 0), (1, 0), (0, 1) the area is 4 and the slope of x along columns 1 * 2 / 4 = 0.5.
  Affine(const Corners& from, const Corners& to) {
    const double ux = from[1].x - from[0].x, uy = from[1].y - from[0].y;
    const double vx = from[2].x - from[0].x, vy = from[2].y - from[0].y;
    const double area = ux * vy - uy * vx;
    // Corners in one line allow no solution; the coefficients stay 0.
    if (area == 0) return;
    const auto solve = [&](double first, double second, double third) {
      const double u = second - first, v = third - first;
      const double alongX = (u * vy - v * uy) / area, alongY = (v * ux - u * vx) / area;
      return std::array{alongX, alongY, first - alongX * from[0].x - alongY * from[0].y};
    };
    x_ = solve(to[0].x, to[1].x, to[2].x);
    y_ = solve(to[0].y, to[1].y, to[2].y);
  }
  double x(int column, int row) const { return x_[0] * column + x_[1] * row + x_[2]; }
  double y(int column, int row) const { return y_[0] * column + y_[1] * row + y_[2]; }

 private:
  std::array<double, 3> x_ = {}, y_ = {};
};

double edgeAt(OutlinePoint upper, OutlinePoint lower, int y) {
  // A level edge would divide by zero.
  if (upper.y == lower.y) return upper.x;
  return upper.x + static_cast<double>(y - upper.y) * (lower.x - upper.x) / (lower.y - upper.y);
}

void layTriangle(ConstPlane labels, const Corners& source, const Corners& target, Plane mask, int firstRow,
                 int endRow) {
  // Only a copy is sorted: the map below pairs target and source corners by their order.
  Corners v = target;
  std::ranges::sort(v, {}, [](const OutlinePoint& point) { return std::pair(point.y, point.x); });
  // Leads from the target back to the template, so every pixel drawn finds a label and enlarging
  // leaves no holes.
  const Affine place(target, source);
  for (int y = std::max(v[0].y, firstRow); y <= std::min(v[2].y, endRow - 1); ++y) {
    // One side is the long edge from top to bottom, the other changes edges at the middle corner.
    const double a = edgeAt(v[0], v[2], y), b = y < v[1].y ? edgeAt(v[0], v[1], y) : edgeAt(v[1], v[2], y);
    // Between 2.3 and 5.7 the columns 3 to 5 are drawn. A pixel right on an edge belongs to the
    // triangles on both sides, so no gap opens between them.
    const int left = std::max(saturate<int>(std::ceil(std::min(a, b))), 0);
    const int right = std::min(saturate<int>(std::floor(std::max(a, b))), mask.width - 1);
    for (int x = left; x <= right; ++x) {
      const int column = std::clamp(saturate<int>(place.x(x, y) + 0.5), 0, labels.width - 1);
      const int row = std::clamp(saturate<int>(place.y(x, y) + 0.5), 0, labels.height - 1);
      mask.row(y)[x] = labels.row(row)[column];
    }
  }
}

}  // namespace

// The points are declared before the triangles and so are set first; triangulate reads the member,
// as the parameter has been moved from.
TemplateMesh::TemplateMesh(std::vector<OutlinePoint> points)
    : points_(std::move(points)), triangles_(triangulate(points_)) {}

Status layTemplate(void* pool, const VBLK& templ, const TemplateMesh& mesh, OutlinePoints target, uint8_t outside,
                   PlacedMask& out) {
  return warpedMask(pool, {}, {mesh.points(), target, mesh.triangles()}, templ, outside, out);
}

void layLabels(Threads threads, ConstPlane labels, const TemplateMesh& mesh, OutlinePoints target, Plane mask) {
  const std::vector<uint32_t>& triangles = mesh.triangles();
  const auto cornersIn = [&](OutlinePoints points, size_t i) {
    return Corners{points[triangles[i]], points[triangles[i + 1]], points[triangles[i + 2]]};
  };
  // Every stripe of rows goes through all triangles in the same order, so threads share no pixel
  // and the later triangle wins on a common edge however the rows are split.
  parallelRows(threads, mask.height, 1, [&](int first, int end) {
    for (size_t i = 0; i < triangles.size(); i += 3)
      layTriangle(labels, cornersIn(mesh.points(), i), cornersIn(target, i), mask, first, end);
  });
}

void fuse(const PlacedMask& placed, Fuse how, Plane mask) {
  const auto [x, y] = placed.corner;
  const VBLK& block = *placed.mask;
  const int left = std::max(x, 0), right = std::min(x + block.i32Width, mask.width);
  const int top = std::max(y, 0), bottom = std::min(y + block.i32Height, mask.height);
  // A block wholly outside would give parts of negative size.
  if (left >= right || top >= bottom) return;
  // A block at x = -5 that is 20 wide fills columns 0 to 14 from its own column 5 on.
  const ConstPlane from = plane(block).part(left - x, top - y, right - left, bottom - top);
  const Plane to = mask.part(left, top, right - left, bottom - top);
  switch (how) {
    case Fuse::kMax:
      return combineRows(from, to, [](uint8_t a, uint8_t b) { return std::max(a, b); });
    case Fuse::kMin:
      return combineRows(from, to, [](uint8_t a, uint8_t b) { return std::min(a, b); });
    case Fuse::kReplace:
      return copyPlane(from, to);
  }
}

}  // namespace kelo
