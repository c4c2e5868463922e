#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {

void thinNose(const UprightFace& face, float strength, ShapePoints& moved) {
  const float bridge = 0.25f * face.inVideo(1.2f) * strength;
  // The nostrils' wings come in further, though less so at high levels.
  const float wings = bridge * (1.7f - std::clamp(1.2f * strength - 0.2f, 0.0f, 0.7f));
  for (int i = kNose.first; i < kNose.end; ++i) {
    const bool isWing = i >= kNoseWings[0] && i <= kNoseWings[1];
    moved[i].x = face[i].x + (face[noseBaseBeside(i)].x - face[i].x) * (isWing ? wings : bridge);
  }
}

void lengthenNose(const UprightFace& face, float strength, ShapePoints& moved) {
  const float height = std::abs(face.between(kUpperNose).y - face.between(kNoseBase).y);
  const float share = (strength > 0 ? 0.1f : 0.09f) * strength * face.inVideo(1.2f);
  shift(face, {kUpperNose[0], kUpperNose[1] + 1}, {0, share * height}, moved);
}

void raiseNoseBridge(const UprightFace& face, float strength, ShapePoints& moved) {
  const auto widthAt = [&](int i) { return std::abs(face[acrossNose(i)].x - face[i].x); };
  float width = 0;
  for (int i = kNose.first; i <= kNoseWings[0]; ++i) width += widthAt(i) / 4;
  const float betweenEyes = std::abs(face[kInnerEyeCorners[0]].x - face[kInnerEyeCorners[1]].x);
  const float between = betweenEyes / std::max(width, 1e-3f);
  const float cheeks = face.turn.cheeks, aside = face.turn.aside();
  float slimness = 0.1104f * std::clamp(between - 0.4f, 0.95f, 1.5f);
  if (!face.frame.isVideo && aside >= 3) slimness = 0.06624f;

  // How far the left and the right edge go, in shares of the bridge's width: sideways and up, at its top and below.
  PointF shares[4] = {{0.27f, 0.25f}, {0.23f, 0.2f}, {0.23f, 0.2f}, {0.13f, 0.11f}};
  float left = along({{0.95f, 1}, {1.05f, 0.8f}}, cheeks), right = 1.8f - left;
  float most = slimness * (1 + 2.6f * (aside - 1));
  if (aside > 1.5f) {
    // The edge that is turned away comes forward on heads that are seen from the side.
    const float away = 2 - 4 * rising(aside, 2.5, 0.8), near = 0.8f - 0.56f * rising(aside, 5, 0.4);
    left = cheeks < 1 ? away : near;
    right = cheeks < 1 ? near : away;
    most = slimness * (0.8f - 0.4f * rising(aside, 4, 0.8));
    shares[0] = {1.15f, 1.15f};
    shares[1] = shares[2] = {0.9f, 0.9f};
    shares[3] = {0.55f, 0.44f};
  }
  for (int i = 0; i < 4; ++i) {
    const int edge = kNose.first + i, other = acrossNose(edge);
    const PointF way = shares[i] * (most * strength * widthAt(edge));
    moved[edge] = face[edge] + PointF{left * way.x, -std::abs(left) * way.y};
    moved[other] = face[other] + PointF{-right * way.x, -std::abs(right) * way.y};
  }
}

}  // namespace kelo
