/*
 * Measures from landmarks how far a face is turned aside or nods, as ratios of distances.
 */
#include "engines/face_shape/face_turn.h"

namespace kelo {

std::array<PointF, kFacePoints> outlineOf(const Face& face) {
  std::array<PointF, kFacePoints> outline;
  std::ranges::transform(face.outline(), outline.begin(), placeOf);
  return outline;
}

FaceTurn::FaceTurn(std::span<const PointF> outline) {
  // Points that coincide count as 0.001 apart, so neither ratio can divide by 0, and aside() can't
  // either.
  const auto distance = [](PointF a, PointF b) { return std::max(length(a - b), 1e-3f); };
  const auto middle = [&](int a, int b) { return (outline[a] + outline[b]) * 0.5f; };
  const auto cheek = [&](int side) { return distance(outline[kCheekEdges[side]], outline[kNoseWings[side]]); };
  const PointF nose = middle(kNoseBase[0], kNoseBase[1]);
  cheeks = cheek(0) / cheek(1);
  thirds = distance(middle(22, 31), nose) / distance(nose, outline[kChin]);
}

}  // namespace kelo
