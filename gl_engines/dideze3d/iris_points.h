// Points in and around the eyes of an outline. Only tests call this today.
#pragma once

#include <array>
#include <optional>

#include "imagelib/base/face.h"

namespace kelo {

// Its edge, centre and edge again as they were found; the ends of the diameter across them; the corners of the box that
// stands along them, and of one that is wider by a fifth on each side.
using IrisPoints = std::array<Pixel, 13>;

using EyeContour = std::array<Pixel, 12>;

struct EyePoints {
  EyeContour edge, around;
  IrisPoints iris;  // zeros where it has no size
};

// With 1.8 times the distance from its middle.
EyeContour ExpandEyeContour(const EyeContour& edge);
// Nothing for an iris without a size.
std::optional<IrisPoints> CalcOneIrisPts(Pixel edge, Pixel centre, Pixel otherEdge);
// The left eye's, then the right one's. The outline has all 103 points.
std::array<EyePoints, 2> CalcFaceIrisPts(OutlinePoints outline);

}  // namespace kelo
