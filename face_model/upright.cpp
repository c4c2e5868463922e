/*
 * Finds a face's upward direction, from the middle of its mouth to the mean of its eye corners.
 * The two ways to make a view differ only in where places are counted from.
 */
#include "face_model/upright.h"

namespace kelo {
namespace {

PointF placeOf(PointF place) { return place; }

template <class Points>
PointF meanOf(const Points& points, const int (&indices)[4]) {
  PointF sum;
  for (const int i : indices) sum = sum + placeOf(points[i]);
  return sum * 0.25f;
}

template <class Points>
PointF middleOfMouth(const Points& outline) {
  return meanOf(outline, {kMouthCorners[0], kLipTop, kMouthCorners[1], kLipBottom});
}

template <class Points>
PointF wayUp(const Points& outline) {
  const PointF eyes =
      meanOf(outline, {kOuterEyeCorners[0], kInnerEyeCorners[0], kInnerEyeCorners[1], kOuterEyeCorners[1]});
  const PointF way = eyes - middleOfMouth(outline);
  const float distance = length(way);
  // Eyes and mouth in one place give no direction, so the picture's own up is taken; y grows
  // downwards.
  return distance > 0 ? way * (1 / distance) : PointF{0, -1};
}

}  // namespace

Upright::Upright(std::span<const PointF> outline) : up_(wayUp(outline)), origin_(middleOfMouth(outline)) {}

Upright Upright::fromCorner(OutlinePoints landmarks) {
  // The origin is left at the picture's corner.
  Upright view;
  view.up_ = wayUp(landmarks);
  return view;
}

}  // namespace kelo
