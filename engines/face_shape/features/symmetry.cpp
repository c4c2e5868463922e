// Features that make both halves of a face alike.
#include "engines/face_shape/features/feature.h"

namespace kelo {

void evenOutHalves(const UprightFace& face, float strength, ShapePoints& moved) {
  const float chin = face[kChin].x;
  const float left = chin - (face[2].x + face[3].x + face[4].x + face[5].x) / 4;
  const float right = (face[13].x + face[14].x + face[15].x + face[16].x) / 4 - chin;
  if (left <= 0 || right <= 0) return;
  const float share = std::clamp((left - right) / (left + right), -0.1f, 0.1f) * strength;
  for (int i = 0; i < kForehead.end; ++i) {
    const float way = chin - face[i].x;
    moved[i].x = face[i].x + way * (way > 0 ? share : -share);
  }
}

void evenOutFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  const float axis = face.middle(kInsideRings).x;
  // A larger difference is a mistake in the outline.
  const float most = 0.1f * face.width();
  // How far two places are from being each other's mirror image.
  const auto difference = [&](PointF left, PointF right) {
    return PointF{std::clamp(left.x + right.x - 2 * axis, -most, most), std::clamp(left.y - right.y, -most, most)};
  };
  // Contour and forehead lose half of it, features all.
  for (const PointRange& line : {kContour, kForehead}) {
    for (int i = line.first, j = line.end - 1; i < j; ++i, --j) {
      const auto [x, y] = difference(face[i], face[j]) * (strength / 4);
      moved[i] = face[i] - PointF{x, y};
      moved[j] = face[j] - PointF{x, -y};
    }
  }
  for (const auto& [left, right] : {std::pair(kLeftBrow, kRightBrow), {kLeftEye, kRightEye}}) {
    const auto [x, y] = difference(face.middle(left), face.middle(right)) * (strength / 2);
    shift(face, left, {-x, -y}, moved);
    shift(face, right, {-x, y}, moved);
  }
  for (const PointRange& part : {kNose, PointRange{kOuterLip.first, kInnerLip.end}}) {
    const PointF middle = face.middle(part);
    shift(face, part, {difference(middle, middle).x * (-strength / 2), 0}, moved);
  }
}

}  // namespace kelo
