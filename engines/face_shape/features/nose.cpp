#include "engines/face_shape/features/feature.h"

namespace kelo {
void thinNose(const UprightFace& face, float strength, ShapePoints& moved) {
  // The nostrils' wings come in further, though less so at high levels.
  const float bridge = 0.28f * strength;
  const float wings = bridge * (1.7f - std::clamp(1.2f * strength - 0.2f, 0.0f, 0.7f));
  const float middle = face.middle(68, 69).x;
  for (int i = kNose.first; i < kNose.end; ++i) {
    const bool isWing = i >= 66 && i <= 71;
    moved[i].x = face[i].x + (middle - face[i].x) * (isWing ? wings : bridge);
  }
}

void lengthenNose(const UprightFace& face, float strength, ShapePoints& moved) {
  const float root = face.middle(63, 74).y;
  for (int i = kNose.first; i < kNose.end; ++i)
    moved[i].y = face[i].y + 0.2f * strength * std::max(face[i].y - root, 0.0f);
}

void raiseNoseBridge(const UprightFace& face, float strength, ShapePoints& moved) {
  for (int i = kNose.first; i <= 66; ++i) {
    const int other = kNose.first + kNose.end - 1 - i;
    const float width = face[other].x - face[i].x;
    const float share = strength * along({{63, 0.18f}, {65, 0.18f}, {66, 0.05f}}, i);
    moved[i] = face[i] + PointF{width * share, -width * share};
    moved[other] = face[other] + PointF{-width * share, -width * share};
  }
}

}  // namespace kelo
