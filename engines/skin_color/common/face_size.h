// Faces far from the camera are corrected less.
#pragma once

#include "imagelib/base/face.h"

namespace kelo {

// How a strength depends on the share of the frame that faces fill. Between the points it follows a smooth curve; above
// the highest one it is 1.
struct FaceProportionCurve {
  float large, middle, small;
  float atLarge, atMiddle, atSmall;
};
inline constexpr FaceProportionCurve kSkinColorProportion = {0.005f, 0.0033f, 0.0025f, 1, 0.45f, 0};

// The box around a face's contour as a share of the frame, as far as it lies inside.
float shareOfFrame(const Face& face, int width, int height);
// By the middle between the smallest and the largest face; 1 without faces.
float strengthByFaceSize(int width, int height, Faces faces, const FaceProportionCurve& curve);

}  // namespace kelo
