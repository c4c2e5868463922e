/*
 * Places a part in the frame once, in the constructor, and then draws any number of templates over
 * it. The anchors are the clamped points followed by the corners of their box, the rectangle comes
 * from those corners, and lay() relies on both having the same origin.
 */
#include "engines/face_beauty/common/placed_part.h"

#include <algorithm>

namespace kelo {

std::vector<Pixel> inPartBox(OutlinePoints part) {
  constexpr int kTop = 3, kBottom = 9;
  constexpr BoxMargins kMargins = {0.25f, 0.25f, 0.4f, 0.4f};
  std::vector<Pixel> points(part.begin(), part.end());
  const BoxCorners corners = boxAlong(part, part[kTop], part[kBottom], kMargins);
  points.insert(points.end(), corners.begin(), corners.end());
  return points;
}

PlacedPart::PlacedPart(OutlinePoints part, int frameWidth, int frameHeight) {
  const auto inside = [=](Pixel point) {
    return Pixel{std::clamp(point.x, 0, frameWidth - 1), std::clamp(point.y, 0, frameHeight - 1)};
  };
  std::vector<Pixel> points(part.begin(), part.end());
  std::ranges::transform(points, points.begin(), inside);
  anchors_ = inPartBox(points);
  // The box has margins, so its corners can lie outside although the points don't.
  std::ranges::transform(anchors_, anchors_.begin(), inside);

  rect_ = boxOf(OutlinePoints(anchors_).subspan(part.size()));
  // Left and top move first, because the width and height trimmed below are measured from them.
  rect_.left += rect_.left % 2;
  rect_.top += rect_.top % 2;
  rect_.right -= widthOf(rect_) % 4;
  rect_.bottom -= heightOf(rect_) % 4;
  // Comes last, as the rectangle is derived from anchors in the frame's coordinates.
  for (Pixel& point : anchors_) point = {point.x - rect_.left, point.y - rect_.top};
}

bool PlacedPart::isTooSmall() const {
  constexpr int kSmallestSide = 12;
  // Sides are multiples of 4 by now, so 12 passes and 8 doesn't.
  return std::min(widthOf(rect_), heightOf(rect_)) < kSmallestSide;
}

Status PlacedPart::lay(void* pool, const FaceTemplate& drawn, OwnedBlock& mask) const {
  KELO_RETURN_IF_ERROR(mask.create(pool, widthOf(rect_), heightOf(rect_)));
  return drawn.layInto(pool, anchors_, plane(*mask));
}

}  // namespace kelo
