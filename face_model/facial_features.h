#pragma once

#include "face_model/painter.h"
#include "face_model/standard_face.h"

namespace kelo {

// How much skin around each feature of the standard face goes with it, in pixels of its canvas.
struct FeatureRims {
  float brows, eyes, lips, nostrils;
};

// Fills brows, eyes, lips and nostrils with a value.
void fillFeatures(Plane canvas, const FeatureRims& rims, uint8_t value = 0);

// Draws a shape on both sides of the standard face.
inline void fillBoth(Plane canvas, Path shape, uint8_t value = 255) {
  fill(canvas, shape, value);
  for (PointF& point : shape) point.x = kStandardWidth - point.x;
  fill(canvas, shape, value);
}

// The whole face: the contour, closed over the forehead.
Path faceOval();

}  // namespace kelo
