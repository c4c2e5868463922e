/*
 * Hangs a drawn picture on faces by triangles between anchor points. The constructor finds the
 * anchors on the canvas, triangulates them if the design has no triangles, and draws. Laying takes
 * the same anchors on a real face and warps the picture there, or looks up each pixel's label;
 * fuse() then brings a warped mask into a larger one. The triangles index both lists of anchors,
 * so these must agree in number and order.
 */
#include "face_model/face_template.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/saturate.h"
#include "imagelib/warp/delaunay.h"

namespace kelo {
namespace {

// The size of `to` counts, so `from` must be at least as large.
template <class Combine>
void combineRows(ConstPlane from, Plane to, Combine combine) {
  for (int y = 0; y < to.height; ++y) {
    const uint8_t* in = from.row(y);
    uint8_t* out = to.row(y);
    for (int x = 0; x < to.width; ++x) out[x] = combine(in[x], out[x]);
  }
}

using Corners = std::array<Pixel, 3>;

// Takes pixels of one triangle to their places in another.
class Affine {
 public:
  Affine(const Corners& from, const Corners& to) {
    const double ux = from[1].x - from[0].x, uy = from[1].y - from[0].y;
    const double vx = from[2].x - from[0].x, vy = from[2].y - from[0].y;
    const double area = ux * vy - uy * vx;
    // Three points on one line span no area to divide by; the coefficients stay zero and every
    // pixel goes to (0, 0).
    if (area == 0) return;
    // Finds the plane through three values at the corners of `from`. With corners (0, 0), (10, 0),
    // (0, 10) and the values 5, 25, 5, the area is 100, alongX 2, alongY 0 and the offset 5.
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

double edgeAt(Pixel upper, Pixel lower, int y) {
  // A level edge has no height to divide by.
  if (upper.y == lower.y) return upper.x;
  return upper.x + static_cast<double>(y - upper.y) * (lower.x - upper.x) / (lower.y - upper.y);
}

// `picks` has room for a row of the mask.
void layTriangle(ConstPlane labels, const Corners& source, const Corners& target, Plane mask, int firstRow, int endRow,
                 int* __restrict picks) {
  Corners v = target;
  // From top to bottom. The edge from v[0] to v[2] then spans all rows, and the other two take
  // turns at v[1].
  std::ranges::sort(v, {}, [](const Pixel& point) { return std::pair(point.y, point.x); });
  // Runs backwards, from the mask to the canvas, so that each pixel covered finds a label and an
  // enlarged picture has no holes.
  const Affine place(target, source);
  const double lastColumn = labels.width - 1, lastRow = labels.height - 1;
  const auto pitch = static_cast<int>(labels.pitch);
  // Rows are cut to the range asked for but not to the mask's height, so the caller's range has to
  // lie within the mask.
  for (int y = std::max(v[0].y, firstRow); y <= std::min(v[2].y, endRow - 1); ++y) {
    const double a = edgeAt(v[0], v[2], y), b = y < v[1].y ? edgeAt(v[0], v[1], y) : edgeAt(v[1], v[2], y);
    // Pixels exactly on an edge belong to both triangles that share it, so no seam stays open; the
    // later triangle wins.
    const int left = std::max(saturate<int>(std::ceil(std::min(a, b))), 0);
    const int right = std::min(saturate<int>(std::floor(std::max(a, b))), mask.width - 1);
    for (int x = left; x <= right; ++x) {
      // Half a pixel more makes the cast below round to the nearest: 12.6 becomes 13.1, then 13.
      // The clamp keeps places just beyond the canvas on its last pixel.
      const double column = std::clamp(place.x(x, y) + 0.5, 0.0, lastColumn);
      const double row = std::clamp(place.y(x, y) + 0.5, 0.0, lastRow);
      picks[x] = static_cast<int>(row) * pitch + static_cast<int>(column);
    }
    uint8_t* __restrict out = mask.row(y);
    for (int x = left; x <= right; ++x) out[x] = labels.data[picks[x]];
  }
}

}  // namespace

std::vector<Pixel> withForehead(OutlinePoints landmarks) {
  const FullOutline full = fullOutline(landmarks);
  std::vector<Pixel> points(full.landmarks.begin(), full.landmarks.begin() + kInnerLip.first);
  points.insert(points.end(), full.forehead.begin(), full.forehead.end());
  return points;
}

Anchors inFaceBox(const BoxMargins& margins, int landmarks) {
  return [=](OutlinePoints outline) {
    std::vector<Pixel> points(outline.begin(), outline.begin() + landmarks);
    const BoxCorners corners = faceBox(outline, margins);
    points.insert(points.end(), corners.begin(), corners.end());
    return points;
  };
}

void fuse(const PlacedMask& placed, Fuse how, Plane mask) {
  const auto [x, y] = placed.corner;
  const VBLK& block = *placed.mask;
  // A block 50 wide at x = -10 over a mask 30 wide gives left 0 and right 30, and is read from its
  // column 10 on. A block wholly outside gives left >= right and changes nothing.
  const int left = std::max(x, 0), right = std::min(x + block.i32Width, mask.width);
  const int top = std::max(y, 0), bottom = std::min(y + block.i32Height, mask.height);
  if (left >= right || top >= bottom) return;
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

// The members are set in the order of their declaration: anchors_ has to come before points_,
// which calls it, and the sizes before pixels_.
FaceTemplate::FaceTemplate(const TemplateDesign& design, const std::function<void(Plane canvas)>& draw)
    : width_(design.width),
      height_(design.height),
      outside_(design.outside),
      pixels_(static_cast<size_t>(width_) * height_),
      anchors_(design.anchors),
      points_(anchors_(design.face)),
      triangles_(design.triangles.begin(), design.triangles.end()) {
  // Points over the forehead or corners of a box may lie beyond the canvas. They are moved to its
  // edge before the triangulation, which thus works on the final points.
  for (Pixel& point : points_) point = {std::clamp(point.x, 0, width_ - 1), std::clamp(point.y, 0, height_ - 1)};
  if (triangles_.empty()) triangles_ = triangulate(points_);
  draw(canvas());
}

Status FaceTemplate::lay(void* pool, OutlinePoints places, PlacedMask& out) const {
  const Plane drawn = canvas();
  return warpedMask(pool, {}, {points_, places, triangles_}, {drawn.data, width_, width_, height_}, outside_, out);
}

Status FaceTemplate::layInto(void* pool, OutlinePoints places, Plane mask) const {
  PlacedMask placed;
  KELO_RETURN_IF_ERROR(lay(pool, places, placed));
  // The placed mask may cover just a part, so the rest gets its value first; filling later would
  // wipe out what was laid.
  fillPlane(mask, outside_);
  fuse(placed, Fuse::kReplace, mask);
  return {};
}

void FaceTemplate::layLabels(OutlinePoints places, Plane mask, int firstRow, int endRow) const {
  const auto cornersIn = [&](OutlinePoints points, size_t i) {
    return Corners{points[triangles_[i]], points[triangles_[i + 1]], points[triangles_[i + 2]]};
  };
  // One row serves all triangles, as layTriangle writes the picks of a row before it reads them.
  std::vector<int> picks(mask.width);
  for (size_t i = 0; i < triangles_.size(); i += 3)
    layTriangle(canvas(), cornersIn(points_, i), cornersIn(places, i), mask, firstRow, endRow, picks.data());
}

Status FaceTemplate::lay(void* pool, const Face& face, int frameWidth, int frameHeight, ConstPlane mask,
                         PlacedMask& out) const {
  if (!face.hasOutline()) return Cause::kInvalid;
  std::vector<Pixel> places = pointsOn(face.outline());
  // From the frame's pixels to the mask's, in 64 bits because the product may exceed int. In a
  // frame of 1200 x 560 with a mask of 600 x 140, (400, 280) becomes (200, 70).
  for (Pixel& place : places)
    place = {static_cast<int>(int64_t{place.x} * mask.width / frameWidth),
             static_cast<int>(int64_t{place.y} * mask.height / frameHeight)};
  return lay(pool, places, out);
}

Status FaceTemplate::layOver(void* pool, Faces faces, int frameWidth, int frameHeight, Fuse how, Plane mask,
                             float leastConfidence) const {
  // Stays a failure until one face succeeds, and no later failure undoes that. Without faces, or
  // with none certain enough, it is still kInvalid at the end.
  Status status = Cause::kInvalid;
  for (const Face& face : faces) {
    if (face.confidence() < leastConfidence) continue;
    PlacedMask placed;
    const Status laid = lay(pool, face, frameWidth, frameHeight, mask, placed);
    // Lack of memory ends the work at once; faces fused before that stay in the mask.
    if (laid == Cause::kNoMemory) return laid;
    if (laid.ok()) fuse(placed, how, mask);
    if (!status.ok()) status = laid;
  }
  return status;
}

}  // namespace kelo
