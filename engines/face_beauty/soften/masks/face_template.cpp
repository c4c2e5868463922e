/*
 * Draws a mask once around the standard face and lays it over the faces of a frame. The
 * constructor pairs the drawn pixels with a mesh of the standard points; lay() gives layTemplate()
 * the same points of a real face, in the same order, scaled to the mask. layOver() does so face by
 * face and fuses the results.
 */
#include "engines/face_beauty/soften/masks/face_template.h"

#include <algorithm>

#include "face_model/standard_face.h"

namespace kelo {
namespace {

constexpr float kClear = 0.5f;  // confidence of a face

// The outline without the mouth's inner edge, which lies on itself when the mouth is closed, and the corners of a box
// around it.
std::vector<OutlinePoint> meshPoints(OutlinePoints landmarks, const BoxMargins& margins) {
  std::vector<OutlinePoint> points(landmarks.begin(), landmarks.begin() + kInnerLip.first);
  const BoxCorners corners = faceBox(landmarks, margins);
  points.insert(points.end(), corners.begin(), corners.end());
  return points;
}

std::vector<OutlinePoint> standardPoints(const BoxMargins& margins) {
  std::vector<OutlinePoint> landmarks;
  for (const PointF point : kStandardFace) landmarks.push_back({static_cast<int>(point.x), static_cast<int>(point.y)});
  std::vector<OutlinePoint> points = meshPoints(landmarks, margins);
  // Wide margins can put corners of the box off the canvas, so points are pulled back to 0 to 399
  // across and 0 to 559 down.
  for (OutlinePoint& point : points) {
    point.x = std::clamp(point.x, 0, FaceTemplate::kWidth - 1);
    point.y = std::clamp(point.y, 0, FaceTemplate::kHeight - 1);
  }
  return points;
}

}  // namespace

// The canvas starts as 0, so draw() need only paint what differs.
FaceTemplate::FaceTemplate(const BoxMargins& margins, uint8_t outside, void (*draw)(Plane canvas))
    : margins_(margins), outside_(outside), pixels_(kWidth * kHeight), mesh_(standardPoints(margins)) {
  draw({pixels_.data(), kWidth, kHeight, kWidth});
}

Status FaceTemplate::lay(void* pool, const Face& face, int frameWidth, int frameHeight, const Plane& mask,
                         PlacedMask& out) const {
  if (!face.hasOutline() || face.confidence() < kClear) return Cause::kInvalid;
  std::vector<OutlinePoint> points = meshPoints(face.outline(), margins_);
  for (OutlinePoint& point : points) {
    // 64 bits keep the product from overflowing. An x of 1000 in a frame 2000 wide becomes 250 in
    // a mask 500 wide.
    point.x = static_cast<int>(int64_t{point.x} * mask.width / frameWidth);
    point.y = static_cast<int>(int64_t{point.y} * mask.height / frameHeight);
  }
  const VBLK canvas = {const_cast<uint8_t*>(pixels_.data()), kWidth, kWidth, kHeight};
  return layTemplate(pool, canvas, mesh_, points, outside_, out);
}

Status FaceTemplate::layOver(void* pool, Faces faces, int frameWidth, int frameHeight, Fuse how,
                             const Plane& mask) const {
  Status status = Cause::kInvalid;
  for (const Face& face : faces) {
    PlacedMask placed;
    // A face that fails doesn't stop the others, and a single success makes the whole call
    // succeed.
    if (!lay(pool, face, frameWidth, frameHeight, mask, placed).ok()) continue;
    fuse(placed, how, mask);
    status = {};
  }
  return status;
}

}  // namespace kelo
