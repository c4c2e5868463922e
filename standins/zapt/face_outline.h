// The outline that the library answers with: the 103 points of the standard face, then 24 over the top of the head.
#pragma once

#include <array>

#include "face_model/standard_face.h"
#include "imagelib/base/plane.h"
#include "standins/zapt/face_finder.h"
#include "standins/zapt/point_maps.h"

namespace kelo::zapt {

// From the left temple over the skull to the right one.
inline constexpr PointRange kSkull = {kFacePoints, kFacePoints + 11};
// The same way along the hair's edge, from ear to ear.
inline constexpr PointRange kHairEdge = {kSkull.end, kSkull.end + 13};
inline constexpr int kOutlinePoints = kHairEdge.end;
using OutlinePoints = std::array<PointF, kOutlinePoints>;

struct Pose {
  float roll = 0;   // degrees clockwise until the face stands upright
  float yaw = 0;    // grows to the picture's right
  float pitch = 0;  // grows upwards
};

// The standard face, top of the head included, bent so that its features lie on the landmarks.
OutlinePoints outlineThrough(const Landmarks& landmarks);
// The same, stretched so that its 103 points fill the box.
OutlinePoints outlineIn(const VRECT& box);

Pose poseOf(const OutlinePoints& outline);
// From the picture to the standard face's canvas.
Similarity toStandardFace(const OutlinePoints& outline);

}  // namespace kelo::zapt
