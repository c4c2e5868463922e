/*
 * Extends a face's landmarks to places that follow from them, and checks whether they can belong
 * to a face at all. fullOutline sets three points over the forehead, and boxOf and contourOf work
 * on its result. isFramed takes the bare landmarks, and faceBox hands boxAlong the axis along
 * which the box stands.
 */
#include "face_model/face_outline.h"

#include <algorithm>
#include <iterator>

#include "kelo/outline.h"

namespace kelo {
namespace {

// Integer arithmetic throughout, so that a mask's edge lies on the same pixel everywhere.
Pixel operator+(Pixel a, Pixel b) { return {a.x + b.x, a.y + b.y}; }
Pixel middle(Pixel a, Pixel b) { return {(a.x + b.x + 1) / 2, (a.y + b.y + 1) / 2}; }

Pixel browCentre(OutlinePoints points, int first) {
  const Pixel sum = points[first + 2] + points[first + 3] + points[first + 7] + points[first + 8];
  return {(sum.x + 2) / 4, (sum.y + 2) / 4};
}

}  // namespace

FullOutline fullOutline(OutlinePoints points) {
  FullOutline full;
  std::copy_n(points.begin(), full.landmarks.size(), full.landmarks.begin());
  // The mouth mirrored at the brows.
  const Pixel brows = middle(browCentre(points, kLeftBrow.first), browCentre(points, kRightBrow.first));
  const Pixel mouth = middle(points[kGapTop - 1], points[kGapTop]);
  const Pixel top = {2 * brows.x - mouth.x, 2 * brows.y - mouth.y};
  // The contour bulges outward between there and the temples.
  const Pixel leftTemple = points[kTemples[0]], rightTemple = points[kTemples[1]];
  const Pixel left = middle(leftTemple, top), right = middle(rightTemple, top);
  // Each point leaves the middle between temple and top at a right angle to that line, by a
  // quarter of its length. With the left temple at (84, 199) and the top at (212, 36), the middle
  // is (148, 118) and the point (148 - 40, 118 - 32) = (108, 86).
  full.forehead = {top,
                   {left.x + (left.y - leftTemple.y) / 2, left.y - (left.x - leftTemple.x) / 2},
                   {right.x - (right.y - rightTemple.y) / 2, right.y + (right.x - rightTemple.x) / 2}};
  return full;
}

VRECT boxOf(const FullOutline& outline) {
  const VRECT face = boxOf(outline.landmarks), forehead = boxOf(outline.forehead);
  return boxAround(face, forehead);
}

Path contourOf(const FullOutline& outline) {
  Path contour;
  const auto add = [&](const Pixel& point) { contour.push_back(placeOf(point)); };
  std::for_each_n(outline.landmarks.begin(), kContour.end, add);
  // The contour ends at the right temple, so the forehead follows from right to left; in the other
  // order the line would cross itself.
  const auto& [top, towardsLeft, towardsRight] = outline.forehead;
  for (const Pixel& point : {towardsRight, top, towardsLeft}) add(point);
  return contour;
}

bool isFramed(OutlinePoints points, std::span<const int> line, PointRange part) {
  const auto way = [](int32_t from, int32_t to) { return static_cast<double>(to) - from; };
  const auto isInside = [&](Pixel point) {
    bool inside = false;
    Pixel a = points[line.back()];
    for (const int index : line) {
      const Pixel b = points[index];
      // Which side of the edge the point lies on, 0 on its line.
      const double side = way(a.x, b.x) * way(a.y, point.y) - way(a.y, b.y) * way(a.x, point.x);
      const auto [left, right] = std::minmax(a.x, b.x);
      const auto [top, bottom] = std::minmax(a.y, b.y);
      // A point on the line itself counts as outside.
      if (side == 0 && point.x >= left && point.x <= right && point.y >= top && point.y <= bottom) return false;
      // Counts the edges that cross the point's row to its right; an odd number means inside.
      // Comparing with > at both ends counts a corner that the line passes through once and leaves
      // out level edges. For (4, 5) and the edge from (10, 0) to (10, 10), side is 60 and b.y >
      // a.y, so `inside` flips.
      if ((a.y > point.y) != (b.y > point.y) && (side > 0) == (b.y > a.y)) inside = !inside;
      a = b;
    }
    return inside;
  };
  return std::ranges::all_of(partOf(points, part), isInside);
}

bool framesItsFeatures(OutlinePoints points) {
  constexpr int kFrame[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
                            16, 17, 18, 34, 33, 32, 31, 30, 29, 24, 23, 22, 21, 20, 19};
  return isFramed(points, kFrame, {kLeftEye.first, kShortOutline});
}

BoxCorners boxAlong(OutlinePoints points, Pixel top, Pixel bottom, const BoxMargins& margins) {
  const int32_t axis[] = {top.x, top.y, bottom.x, bottom.y};
  BoxCorners corners;
  CalcQuadVertexBox(nullptr, &points[0].x, static_cast<int32_t>(points.size()), axis, &corners[0].x, margins.left,
                    margins.right, margins.top, margins.bottom);
  return corners;
}

BoxCorners faceBox(OutlinePoints points, const BoxMargins& margins) {
  // The shift rounds down, below zero too: a sum of 5 gives 2, where middle() gives 3.
  const Pixel sum = points[kInnerBrows[0]] + points[kInnerBrows[1]];
  return boxAlong(points, {sum.x >> 1, sum.y >> 1}, points[kChin], margins);
}

}  // namespace kelo
