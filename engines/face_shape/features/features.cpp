#include "engines/face_shape/features/feature.h"

namespace kelo {

std::span<const ShapeFeature> shapeFeatures() {
  static constexpr ShapeFeature kFeatures[] = {
      {&ShapeLevels::smallHead, shrinkHead},
      {&ShapeLevels::faceCut, cutJaw},
      {&ShapeLevels::faceThin, thinFace, 1.1f},
      {&ShapeLevels::wholeFaceThin, shrinkFace},
      {&ShapeLevels::distortCorrect, shrinkFeatures, 1.2f},
      {&ShapeLevels::bigSmallFace, evenOutHalves},
      {&ShapeLevels::shortFace, shortenFace, 1.2f},
      {&ShapeLevels::eyeBig, enlargeEyes},
      {&ShapeLevels::eyeDist, spreadEyes, 1.3f},
      {&ShapeLevels::noseThin, thinNose, 1.2f},
      {&ShapeLevels::noseLong, lengthenNose, 1.2f},
      {&ShapeLevels::mouthShape, enlargeMouth, 1.2f},
      {&ShapeLevels::chinLong, lengthenChin, 1.1f},
      {&ShapeLevels::noseHigh, raiseNoseBridge},
      {&ShapeLevels::foreHead, raiseForehead, 1.2f},
      {&ShapeLevels::philtrum, liftMouth, 1.2f},
      {&ShapeLevels::cheekbones, thinCheekbones, 1.2f},
      {&ShapeLevels::symmetric, evenOutFeatures},
  };
  return kFeatures;
}

PointF UprightFace::middle(PointRange range) const {
  PointF sum;
  for (int i = range.first; i < range.end; ++i) sum = sum + points[i];
  return sum * (1 / static_cast<float>(range.end - range.first));
}

float UprightFace::breadthAt(int contourPoint) const {
  const bool isTurnedAway = turn.cheeks > 1 ? contourPoint > kChin : contourPoint < kChin;
  return isTurnedAway ? along({{1, 1}, {2, 0.2f}}, turn.aside()) : 1;
}

void pull(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved) {
  for (int i = range.first; i < range.end; ++i) {
    const PointF way = place - face[i];
    moved[i] = face[i] + PointF{way.x * share.x, way.y * share.y};
  }
}

void pullWhole(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved) {
  const PointF way = place - face.middle(range);
  shift(face, range, {way.x * share.x, way.y * share.y}, moved);
}

void shift(const UprightFace& face, PointRange range, PointF way, ShapePoints& moved) {
  for (int i = range.first; i < range.end; ++i) moved[i] = face[i] + way;
}

}  // namespace kelo
