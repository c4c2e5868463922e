#include "engines/face_makeup/levels/glasses.h"

#include <algorithm>

namespace kelo {
namespace {

// Which side of the line from a to b a place lies on, 0 on the line itself.
int sideOf(Pixel a, Pixel b, Pixel place) {
  const int64_t area = int64_t{b.x - a.x} * (place.y - a.y) - int64_t{b.y - a.y} * (place.x - a.x);
  return (area > 0) - (area < 0);
}

bool meet(Pixel a, Pixel b, Pixel c, Pixel d) {
  const int ofC = sideOf(a, b, c), ofD = sideOf(a, b, d);
  return ofC * ofD <= 0 && sideOf(c, d, a) * sideOf(c, d, b) <= 0 && (ofC != 0 || ofD != 0);
}

}  // namespace

bool isBehindDarkLens(const EyeRegions& glasses, int eye) {
  constexpr int kDark = 2;
  // Points that nobody found lie at 0.
  const auto& points = glasses.points;
  const bool isFound = std::ranges::any_of(points, &Pixel::x) && std::ranges::any_of(points, &Pixel::y);
  return isFound && glasses.isAt(eye) && glasses.labels[eye] == kDark;
}

bool crossesUpperLid(const EyeRegions& glasses, int eye, OutlinePoints landmarks, bool isFrontal) {
  constexpr int kUpperRim[] = {11, 0, 1, 2, 3, 4, 5, 6, 7};
  const OutlinePoints rim = glasses.pointsOf(eye);
  if (!glasses.isAt(eye) || rim.size() < 12) return false;
  // Of a face that is turned, only the outer half of the lid is certain.
  const int segments = isFrontal ? 4 : 2, first = eye == 0 ? 40 : 56 - segments;
  for (int lid = first; lid < first + segments; ++lid)
    for (size_t i = 1; i < std::size(kUpperRim); ++i)
      if (meet(landmarks[lid], landmarks[lid + 1], rim[kUpperRim[i - 1]], rim[kUpperRim[i]])) return true;
  return false;
}

}  // namespace kelo
