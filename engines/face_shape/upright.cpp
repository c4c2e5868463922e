/*
 * Works out from a face's landmarks which way is up in it, and from ratios of distances between
 * them how far it is turned aside or tilted.
 */
#include "engines/face_shape/upright.h"

namespace kelo {
namespace {

PointF meanOf(std::span<const PointF> points, const int (&indices)[4]) {
  PointF sum;
  for (const int i : indices) sum = sum + points[i];
  return sum * 0.25f;
}

}  // namespace

std::array<PointF, kFacePoints> outlineOf(const Face& face) {
  std::array<PointF, kFacePoints> outline;
  std::ranges::transform(face.outline(), outline.begin(), placeOf);
  return outline;
}

Upright::Upright(std::span<const PointF> outline) : mouth_(meanOf(outline, {75, 78, 81, 84})) {
  const PointF toEyes = meanOf(outline, {39, 45, 51, 57}) - mouth_;
  const float distance = length(toEyes);
  // Without a direction to the eyes, the picture's own up serves, and the view becomes a plain
  // shift.
  up_ = distance > 0 ? toEyes * (1 / distance) : PointF{0, -1};
}

FaceTurn::FaceTurn(std::span<const PointF> outline) {
  // The lower limit keeps both ratios finite and above zero where landmarks coincide; aside()
  // divides by one.
  const auto distance = [](PointF a, PointF b) { return std::max(length(a - b), 1e-3f); };
  const auto middle = [&](int a, int b) { return (outline[a] + outline[b]) * 0.5f; };
  const PointF nose = middle(68, 69);
  cheeks = distance(outline[3], outline[66]) / distance(outline[15], outline[71]);
  thirds = distance(middle(22, 31), nose) / distance(nose, outline[kChin]);
}

}  // namespace kelo
