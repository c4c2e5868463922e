/*
 * Derives from distances between landmarks two ratios that change as a head turns aside or nods.
 */
#include "face_model/face_turn.h"

#include "imagelib/base/landmarks.h"

namespace kelo {
namespace {

// Never zero, so that landmarks which coincide can't make a ratio divide by zero.
float distance(PointF a, PointF b) { return std::max(length(a - b), 1e-3f); }

}  // namespace

FaceTurn::FaceTurn(std::span<const PointF> outline) {
  const auto middle = [&](const int(&pair)[2]) { return (outline[pair[0]] + outline[pair[1]]) * 0.5f; };
  const auto cheek = [&](int side) { return distance(outline[kCheekEdges[side]], outline[kNoseWings[side]]); };
  const PointF nose = middle(kNoseBase);
  cheeks = cheek(0) / cheek(1);
  thirds = distance(middle(kBrowMiddles), nose) / distance(nose, outline[kChin]);
}

}  // namespace kelo
