/*
 * Carries a place along with the first triangle that covers it, by the corners' shares of its
 * area, and turns places into pixels.
 */
#include "engines/face_shape/deformation.h"

#include <algorithm>

namespace kelo {

std::optional<PointF> Deformation::moved(PointF place) const {
  for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const uint32_t a = triangles[i], b = triangles[i + 1], c = triangles[i + 2];
    const float area = doubleArea(from[a], from[b], from[c]);
    if (area == 0) continue;
    // The sign of the area cancels out here, so triangles may wind either way. Flat ones were
    // skipped above, as they would divide by 0.
    const float atA = doubleArea(place, from[b], from[c]) / area, atB = doubleArea(from[a], place, from[c]) / area;
    const float atC = 1 - atA - atB;
    if (std::min({atA, atB, atC}) >= kLeastShare)
      return place + (to[a] - from[a]) * atA + (to[b] - from[b]) * atB + (to[c] - from[c]) * atC;
  }
  return {};
}

std::vector<Pixel> pixelsOf(std::span<const PointF> points) {
  std::vector<Pixel> pixels(points.size());
  std::ranges::transform(points, pixels.begin(), pixelOf);
  return pixels;
}

}  // namespace kelo
