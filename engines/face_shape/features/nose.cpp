#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

constexpr int kBase = 68;  // the middle of the nose's lower edge, with the next point
constexpr PointRange kLeftWing = {66, 68}, kRightWing = {70, 72};

}  // namespace

void thinNose(const UprightFace& face, float strength, ShapePoints& moved) {
  const float bridge = 0.32f * strength;
  const float wings = bridge * (1.7f - std::clamp(1.2f * strength - 0.2f, 0.0f, 0.7f));
  for (int i = kNose.first; i < kNose.end; ++i) {
    if (i == kBase || i == kBase + 1) continue;
    const bool isWing = (i >= kLeftWing.first && i < kLeftWing.end) || (i >= kRightWing.first && i < kRightWing.end);
    const float middle = face[i < kBase ? kBase : kBase + 1].x;
    moved[i].x = face[i].x + (middle - face[i].x) * (isWing ? wings : bridge);
  }
}

void lengthenNose(const UprightFace& face, float strength, ShapePoints& moved) {
  const float root = face.middle(63, 74).y;
  for (int i = kNose.first; i < kNose.end; ++i)
    moved[i].y = face[i].y + 0.2f * strength * std::max(face[i].y - root, 0.0f);
}

void raiseNoseBridge(const UprightFace& face, float strength, ShapePoints& moved) {
  for (int i = kNose.first; i < kLeftWing.first + 1; ++i) {
    const int other = kNose.first + kNose.end - 1 - i;
    const float width = face[other].x - face[i].x;
    const float share = strength * along({{63, 0.2f}, {65, 0.2f}, {66, 0.08f}}, i);
    moved[i] = face[i] + PointF{width * share, -width * share};
    moved[other] = face[other] + PointF{-width * share, -width * share};
  }
}

}  // namespace kelo
