/*
 * Draws parts of the standard face as smooth shapes: features with a rim of skin, and the oval of
 * the whole face.
 */
#include "face_model/facial_features.h"

namespace kelo {
namespace {

Path pathOf(PointRange part) { return {kStandardFace.begin() + part.first, kStandardFace.begin() + part.end}; }

void fillPart(Plane canvas, PointRange part, float rim, uint8_t value) {
  Path edge = smoothCurve(pathOf(part));
  fill(canvas, edge, value);
  if (rim <= 0) return;
  // A circle of the rim's radius covers the place where the stroke below starts and ends.
  fill(canvas, ellipse(edge.front(), {rim, 0}, rim), value);
  edge.push_back(edge.front());
  // Half of the stroke falls inside the part, so a rim of 3 needs a stroke of 6.
  fill(canvas, stroke(edge, {2 * rim}), value);
}

}  // namespace

void fillFeatures(Plane canvas, const FeatureRims& rims, uint8_t value) {
  for (const PointRange brow : {kLeftBrow, kRightBrow}) fillPart(canvas, brow, rims.brows, value);
  for (const PointRange eye : {kLeftEye, kRightEye}) fillPart(canvas, eye, rims.eyes, value);
  fillPart(canvas, kOuterLip, rims.lips, value);
  fillPart(canvas, kNostrils, rims.nostrils, value);
}

Path faceOval() {
  constexpr PointF kForehead[] = {{274, 124}, {199, 100}, {125, 124}};  // from the right temple to the left one
  // The contour comes first, as the forehead's points continue it from its end at the right
  // temple.
  Path oval = pathOf(kContour);
  oval.insert(oval.end(), std::begin(kForehead), std::end(kForehead));
  return smoothCurve(oval);
}

}  // namespace kelo
