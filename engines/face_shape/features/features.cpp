/*
 * Pairs levels in ShapeLevels with the functions that move points for them, and holds the helpers
 * with which those functions do so. The helpers read places from the face and assign to moved, so
 * a second call for the same point replaces the first instead of adding to it. A feature that
 * wants two effects on one point has to add the second with += or -=.
 */
#include "engines/face_shape/features/feature.h"

namespace kelo {

std::span<const ShapeFeature> shapeFeatures() {
  static constexpr ShapeFeature kFeatures[] = {
      {&ShapeLevels::smallHead, shrinkHead},
      {&ShapeLevels::faceCut, cutJaw, "_CalcDeformPoint_faceCut"},
      {&ShapeLevels::faceThin, thinFace},
      {&ShapeLevels::wholeFaceThin, shrinkFace},
      {&ShapeLevels::distortCorrect, shrinkFeatures},
      {&ShapeLevels::bigSmallFace, evenOutHalves, "_CalcDeformPoint_BigSmallFace"},
      {&ShapeLevels::shortFace, shortenFace},
      {&ShapeLevels::eyeBig, enlargeEyes},
      {&ShapeLevels::eyeDist, spreadEyes},
      {&ShapeLevels::noseThin, thinNose},
      {&ShapeLevels::noseLong, lengthenNose},
      {&ShapeLevels::mouthShape, enlargeMouth},
      {&ShapeLevels::chinLong, lengthenChin},
      {&ShapeLevels::noseHigh, raiseNoseBridge},
      {&ShapeLevels::foreHead, raiseForehead},
      {&ShapeLevels::philtrum, liftMouth},
      {&ShapeLevels::cheekbones, thinCheekbones},
      {&ShapeLevels::symmetric, evenOutFeatures},
  };
  return kFeatures;
}

// The range has to hold at least one point, as an empty one divides by zero.
PointF UprightFace::middle(PointRange range) const {
  PointF sum;
  for (int i = range.first; i < range.end; ++i) sum = sum + points[i];
  return sum * (1 / static_cast<float>(range.end - range.first));
}

// A share of 0.1 takes a point from x 100 to 110 if place is at 200; a negative share pushes it
// away.
void pull(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved) {
  for (int i = range.first; i < range.end; ++i) {
    const PointF way = place - face[i];
    moved[i] = face[i] + PointF{way.x * share.x, way.y * share.y};
  }
}

// The way is measured once, from the range's middle, so the part keeps its size and shape.
void pullWhole(const UprightFace& face, PointRange range, PointF place, PointF share, ShapePoints& moved) {
  const PointF way = place - face.middle(range);
  shift(face, range, {way.x * share.x, way.y * share.y}, moved);
}

void shift(const UprightFace& face, PointRange range, PointF way, ShapePoints& moved) {
  for (int i = range.first; i < range.end; ++i) moved[i] = face[i] + way;
}

}  // namespace kelo
