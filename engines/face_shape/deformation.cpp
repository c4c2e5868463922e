#include "engines/face_shape/deformation.h"

#include <algorithm>

namespace kelo {

std::optional<PointF> Deformation::moved(size_t triangle, PointF place) const {
  // Rounding must not leave gaps between triangles, nor around the corners that they share.
  constexpr float kOutside = -1e-3f;
  const uint32_t a = triangles[triangle], b = triangles[triangle + 1], c = triangles[triangle + 2];
  const float area = doubleArea(from[a], from[b], from[c]);
  if (area == 0) return {};
  const float atA = doubleArea(place, from[b], from[c]) / area, atB = doubleArea(from[a], place, from[c]) / area;
  const float atC = 1 - atA - atB;
  if (!(atA >= kOutside && atB >= kOutside && atC >= kOutside)) return {};
  return place + (to[a] - from[a]) * atA + (to[b] - from[b]) * atB + (to[c] - from[c]) * atC;
}

std::optional<PointF> Deformation::moved(PointF place) const {
  for (size_t i = 0; i + 2 < triangles.size(); i += 3)
    if (const std::optional<PointF> found = moved(i, place)) return found;
  return {};
}

std::vector<OutlinePoint> pixelsOf(std::span<const PointF> points) {
  std::vector<OutlinePoint> pixels(points.size());
  std::ranges::transform(points, pixels.begin(), pixelOf);
  return pixels;
}

}  // namespace kelo
