// Features that make the head, the face or what is in it smaller.
#include "engines/face_shape/features/feature.h"

namespace kelo {

void shrinkHead(const UprightFace& face, float strength, ShapePoints& moved) {
  // From the eyes, so that the chin and the top of the head come closer together.
  const PointF eyes = face.middle({kLeftBrow.first, kRightEye.end});
  const float share = 0.1f * strength;
  pull(face, kInsideRings, eyes, {share, share}, moved);
  pull(face, kInnerRing, eyes, {share / 2, share / 2}, moved);
}

void shrinkFace(const UprightFace& face, float strength, ShapePoints& moved) {
  const PointF centre = face.middle(kInsideRings);
  // From the side, a face is narrow already.
  const float share = strength / face.turn.aside();
  // Low levels slim the jaw first.
  const float jaw = 0.18f - 0.06f * strength;
  for (int i = kContour.first; i < kContour.end; ++i) {
    const float way = share * along({{0, 0.04f}, {2, 0.1f}, {4, jaw}, {8, jaw}, {9, 0.8f * jaw}}, fromTemple(i));
    pull(face, {i, i + 1}, centre, {way, way}, moved);
  }
  pull(face, kForehead, centre, {0.04f * share, 0.04f * share}, moved);
  for (const PointRange& part : {kLeftBrow, kRightBrow, kLeftEye, kRightEye})
    pullWhole(face, part, centre, {0.045f * share, 0.036f * share}, moved);
  pull(face, kNose, centre, {0.025f * share, 0.019f * share}, moved);
  pull(face, {kOuterLip.first, kInnerLip.end}, centre, {0.11f * share, 0.055f * share}, moved);
}

void shrinkFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  const PointF centre = face.middle(kInsideRings);
  const float share = strength / face.turn.aside();
  for (const PointRange& part : {kLeftBrow, kRightBrow, kLeftEye, kRightEye})
    pullWhole(face, part, centre, {0.08f * share, 0.08f * share}, moved);
  pull(face, kNose, centre, {0.12f * share, 0.12f * share}, moved);
  pull(face, {kOuterLip.first, kInnerLip.end}, centre, {0.1f * share, 0.1f * share}, moved);
}

}  // namespace kelo
