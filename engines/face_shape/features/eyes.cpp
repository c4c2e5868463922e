#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

struct Eye {
  PointRange range;
  int outerCorner, innerCorner, top, bottom, brow;

  float width(const UprightFace& face) const { return std::abs(face[outerCorner].x - face[innerCorner].x); }
  float height(const UprightFace& face) const { return std::max(face[bottom].y - face[top].y, 1e-3f); }
};
constexpr Eye kLeft = {kLeftEye, 39, 45, 42, 48, 26}, kRight = {kRightEye, 57, 51, 54, 60, 37};

// A round eye is large already, and one that is nearly shut can't be opened.
float growthOf(float widthOverHeight) {
  return along({{1.5f, 0.3f}, {2.5f, 0.47f}, {5, 0.5f}, {8, 0}}, widthOverHeight);
}

}  // namespace

void enlargeEyes(const UprightFace& face, float strength, ShapePoints& moved) {
  const float lower = std::min(kLeft.height(face), kRight.height(face));
  for (const Eye& eye : {kLeft, kRight}) {
    const float height = eye.height(face);
    const PointF centre = face.middle(eye.range);
    // The larger eye grows less, and none grows into its brow.
    const float evenness = std::clamp(lower / height, 0.5f, 1.0f);
    const float room = std::clamp(2 * (face[eye.top].y - face[eye.brow].y) / height, 0.0f, 1.0f);
    const float growth = strength * growthOf(eye.width(face) / height) * evenness * evenness * room;
    pull(face, eye.range, centre, {-0.75f * growth, -growth}, moved);
  }
}

void spreadEyes(const UprightFace& face, float strength, ShapePoints& moved) {
  const float share = (strength > 0 ? 0.6f : 0.55f) * strength;
  const auto gap = [&](int corner, int bridge) {
    return std::abs((face[bridge].x + face[bridge + 1].x + face[bridge + 2].x) / 3 - face[corner].x);
  };
  shift(face, kLeftEye, {-share * gap(kLeft.innerCorner, 63), 0}, moved);
  shift(face, kRightEye, {share * gap(kRight.innerCorner, 72), 0}, moved);
}

}  // namespace kelo
