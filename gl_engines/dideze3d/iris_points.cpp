/*
 * Derives whole-pixel points in and around the eyes from a face outline. CalcFaceIrisPts takes the
 * left eye, then the right: it copies the contour, widens it with ExpandEyeContour and passes
 * three iris points to CalcOneIrisPts. No state is kept between calls.
 */
#include "gl_engines/dideze3d/iris_points.h"

#include <cmath>

#include "kelo/outline.h"

namespace kelo {
namespace {

// What lies between pixels moves towards zero.
Pixel truncated(PointF place) { return {saturate<int32_t>(place.x), saturate<int32_t>(place.y)}; }

}  // namespace

EyeContour ExpandEyeContour(const EyeContour& edge) {
  int64_t x = 0, y = 0;
  for (const Pixel point : edge) x += point.x, y += point.y;
  // Signed, because an unsigned count would turn a negative sum into a huge number.
  const auto count = std::ssize(edge);
  const PointF middle = {static_cast<float>(x / count), static_cast<float>(y / count)};
  EyeContour wide;
  // Equals middle + 1.8 * (point - middle): with a middle of 100, 110 moves to 118.
  std::ranges::transform(edge, wide.begin(),
                         [&](Pixel point) { return truncated(placeOf(point) * 1.8f - middle * 0.8f); });
  return wide;
}

std::optional<IrisPoints> CalcOneIrisPts(Pixel edge, Pixel centre, Pixel otherEdge) {
  const PointF middle = placeOf(centre), along = placeOf(otherEdge) - placeOf(edge);
  const float radius = std::floor(std::max(length(placeOf(edge) - middle), length(placeOf(otherEdge) - middle)));
  if (radius <= 0) return {};
  IrisPoints points = {edge, centre, otherEdge};
  const float size = length(along);
  // A quarter turn of the line between the edges, scaled to the radius. Edges (92, 44) and (108,
  // 56) around (100, 50) give radius 10 and offset (6, -8). Coinciding edges have no direction, so
  // a horizontal one is used.
  const PointF across = size > 0 ? PointF{along.y, -along.x} * (radius / size) : PointF{-radius, 0};
  const Pixel offset = truncated(across);
  points[3] = {centre.x + offset.x, centre.y + offset.y};
  points[4] = {centre.x - offset.x, centre.y - offset.y};
  const int32_t axis[] = {edge.x, edge.y, otherEdge.x, otherEdge.y};
  constexpr int kFound = 5;
  // Both boxes enclose the first five points, so the ends must be set before.
  for (const auto& [first, margin] : {std::pair(5, 0.0f), {9, 0.2f}})
    if (CalcQuadVertexBox(nullptr, &points[0].x, kFound, axis, &points[first].x, margin, margin, margin, margin) != 0)
      return {};
  // The first end lies on the side where the boxes begin.
  const PointF corner = placeOf(points[5]) - placeOf(edge), end = placeOf(points[3]) - placeOf(edge);
  const auto side = [&](PointF at) { return along.x * at.y - along.y * at.x; };
  if (side(corner) * side(end) < 0) std::swap(points[3], points[4]);
  return points;
}

std::array<EyePoints, 2> CalcFaceIrisPts(OutlinePoints outline) {
  constexpr PointRange kEyes[] = {kLeftEye, kRightEye}, kIrises[] = {kLeftIris, kRightIris};
  std::array<EyePoints, 2> eyes = {};
  for (size_t i = 0; i < eyes.size(); ++i) {
    std::ranges::copy(partOf(outline, kEyes[i]), eyes[i].edge.begin());
    eyes[i].around = ExpandEyeContour(eyes[i].edge);
    const OutlinePoints iris = partOf(outline, kIrises[i]);
    eyes[i].iris = CalcOneIrisPts(iris[0], iris[1], iris[2]).value_or(IrisPoints());
  }
  return eyes;
}

}  // namespace kelo
