// Places on a face that its landmarks imply.
#pragma once

#include <array>

#include "face_model/painter.h"
#include "imagelib/base/face.h"

namespace kelo {

// Three places that no landmark shows: the top of the forehead, a point towards the left temple and one towards the
// right.
using Forehead = std::array<Pixel, 3>;

struct FullOutline {
  std::array<Pixel, kShortOutline> landmarks;
  Forehead forehead;
};
FullOutline fullOutline(OutlinePoints landmarks);

VRECT boxOf(const FullOutline& outline);
// The contour, closed over the forehead.
Path contourOf(const FullOutline& outline);

// Whether a part of a face lies inside the closed line through some of its landmarks.
bool isFramed(OutlinePoints landmarks, std::span<const int> line, PointRange part);
// Whether eyes, nose and mouth lie inside the line along the contour and the upper edges of the brows, as they do in
// every face that an outline was really found for.
bool framesItsFeatures(OutlinePoints landmarks);

// Shares of a box's own size that widen it on each side.
struct BoxMargins {
  float left, right, top, bottom;
};

// The corners of the box around some points that stands upright along a line from its top to its bottom: left top, left
// bottom, right bottom, right top.
using BoxCorners = std::array<Pixel, 4>;
BoxCorners boxAlong(OutlinePoints points, Pixel top, Pixel bottom, const BoxMargins& margins);
// Of a whole face, along the line from between the brows to the chin.
BoxCorners faceBox(OutlinePoints landmarks, const BoxMargins& margins);

}  // namespace kelo
