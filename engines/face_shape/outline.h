// A face's outline as this engine works on it: at places between pixels.
#pragma once

#include <algorithm>
#include <array>

#include "imagelib/base/face.h"

namespace kelo {

// The landmarks of a face that has all of them.
inline std::array<PointF, kFacePoints> outlineOf(const Face& face) {
  std::array<PointF, kFacePoints> outline;
  std::ranges::transform(face.outline(), outline.begin(), placeOf);
  return outline;
}

// The point of the contour on the other side of the face.
constexpr int opposite(int contourPoint) { return kContour.end - 1 - contourPoint; }

}  // namespace kelo
