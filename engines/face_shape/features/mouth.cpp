#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

constexpr PointRange kMouth = {kOuterLip.first, kInnerLip.end};

}  // namespace

void enlargeMouth(const UprightFace& face, float strength, ShapePoints& moved) {
  pull(face, kMouth, face.middle(kMouth), {-0.27f * strength, -0.27f * strength}, moved);
}

void liftMouth(const UprightFace& face, float strength, ShapePoints& moved) {
  const float toNose = face.middle(77, 79).y - face.middle(68, 69).y;
  const float toChin = face[kChin].y - face[84].y;
  const float way = 0.35f * strength * toNose;
  shift(face, kMouth, {0, std::min(-way, 0.5f * toChin)}, moved);
}

}  // namespace kelo
