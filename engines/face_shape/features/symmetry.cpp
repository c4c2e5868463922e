// Features that make both halves of a face alike.
#include "engines/face_shape/features/feature.h"

namespace kelo {

void evenOutHalves(const UprightFace& face, float strength, ShapePoints& moved) {
  const float chin = face[kChin].x;
  const float left = chin - (face[2].x + face[3].x + face[4].x + face[5].x) / 4;
  const float right = (face[13].x + face[14].x + face[15].x + face[16].x) / 4 - chin;
  if (left <= 0 || right <= 0) return;
  const float share = std::clamp((left - right) / (left + right), -0.06f, 0.06f) * strength;
  for (int i = 0; i < kForehead.end; ++i) {
    const float way = chin - face[i].x;
    moved[i].x = face[i].x + way * (way > 0 ? share : -share);
  }
}

void evenOutFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  const float axis = face.middle(kInsideRings).x;
  // Half of what contour and forehead are off.
  for (const PointRange& line : {kContour, kForehead}) {
    for (int i = line.first, j = line.end - 1; i < j; ++i, --j) {
      const PointF off = {face[i].x + face[j].x - 2 * axis, face[i].y - face[j].y};
      moved[i] = face[i] - off * (strength / 4);
      moved[j] = face[j] - PointF{off.x, -off.y} * (strength / 4);
    }
  }
  for (const auto& [left, right] : {std::pair(kLeftBrow, kRightBrow), {kLeftEye, kRightEye}}) {
    const PointF a = face.middle(left), b = face.middle(right);
    const PointF off = {a.x + b.x - 2 * axis, a.y - b.y};
    shift(face, left, off * (-strength / 2), moved);
    shift(face, right, PointF{off.x, -off.y} * (-strength / 2), moved);
  }
  for (const PointRange& part : {kNose, PointRange{kOuterLip.first, kInnerLip.end}})
    shift(face, part, {(axis - face.middle(part).x) * strength, 0}, moved);
}

}  // namespace kelo
