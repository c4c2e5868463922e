/*
 * Changes the size of the mouth about its own middle, or slides it as a whole between nose and
 * chin. Both measure the face first: a mouth that is wide beside the jaw grows less, and one close
 * to the chin goes down less. A positive strength enlarges or lifts, a negative one shrinks or
 * lowers.
 */
#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {

void enlargeMouth(const UprightFace& face, float strength, ShapePoints& moved) {
  const PointF middle = face.middle(kMouth);
  const float more = strength * face.inVideo(1.2f);
  if (strength < 0) return pull(face, kMouth, middle, {-0.2f * more, -0.2f * more}, moved);

  const float width = std::abs(face[kMouthCorners[0]].x - face[kMouthCorners[1]].x);
  const float jaw =
      std::abs(face[kJawCorners[1]].x - face[kJawCorners[0]].x + face[kJawSides[1]].x - face[kJawSides[0]].x) / 4 +
      1e-3f;
  const float most = 0.22f * more * (1 - 0.2f * rising(width / jaw, 0.95, 12));  // wide ones grow less
  for (int i = kMouth.first; i < kMouth.end; ++i) {
    const bool isLowerLip = (i > kMouthCorners[1] && i < kOuterLip.end) || i > kGapCorners[1];
    const bool isAtLeft = i <= kMouthCorners[0] + 1 || i == kOuterLip.end - 1 || i == kGapCorners[0];
    const bool isAtRight = std::abs(i - kMouthCorners[1]) <= 1 || i == kGapCorners[1];
    // The factors multiply: a point of the lower lip beside a corner gets 0.6 * 0.7 = 0.42 of
    // most.
    const float share = most * (isLowerLip ? 0.6f : 1) * (isAtLeft || isAtRight ? 0.7f : 1);
    pull(face, {i, i + 1}, middle, {-0.9f * share, -share}, moved);
  }
}

void liftMouth(const UprightFace& face, float strength, ShapePoints& moved) {
  const float toNose = face.middle(kLipTop - 1, kLipTop + 1).y - face.between(kNoseBase).y;
  const float toChin = face.chin().y - (face[kLipBottom].y + face.middle(kLipBottom - 1, kLipBottom + 1).y) / 2;
  const float most = 0.2f * face.inVideo(1.2f) * toNose;
  // With most at 10 and toChin at 12, a strength of -1 lowers the mouth by 6 instead of 10.
  const bool hasRoom = strength > 0 || most <= 0.5f * toChin;
  shift(face, kMouth, {0, -strength * (hasRoom ? most : 0.5f * toChin)}, moved);
}

}  // namespace kelo
