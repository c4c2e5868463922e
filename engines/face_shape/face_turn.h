#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "imagelib/base/face.h"

namespace kelo {

// The landmarks of a face that has all of them.
std::array<PointF, kFacePoints> outlineOf(const Face& face);

// The point of the contour on the other side of the face.
constexpr int opposite(int contourPoint) { return kContour.end - 1 - contourPoint; }

// From where a face is seen.
struct FaceTurn {
  explicit FaceTurn(std::span<const PointF> outline);

  float cheeks;  // width of the left cheek over that of the right one
  float thirds;  // height from brows to nose over that from nose to chin

  // 1 from the front, more to either side.
  float aside() const { return std::max(cheeks, 1 / cheeks); }
};

}  // namespace kelo
