/*
 * Stretches each axis by itself, so a box of other proportions distorts the face.
 */
#include "face_model/standard_face.h"

namespace kelo {

FacePoints standardFace(PointF topLeft, PointF bottomRight) {
  constexpr PointF kTopLeft = {89, 167};
  constexpr PointF kSize = {310 - 89, 372 - 167};
  const PointF size = bottomRight - topLeft;
  FacePoints points = kStandardFace;
  for (PointF& point : points) {
    // The rightmost x, 310, becomes 221, then 221 / 221 of the new width.
    point = point - kTopLeft;
    point = topLeft + PointF{point.x * size.x / kSize.x, point.y * size.y / kSize.y};
  }
  return points;
}

}  // namespace kelo
