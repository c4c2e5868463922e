// Faces for tests, 680 pixels wide in a photo of 12 megapixels.
#pragma once

#include <cmath>

#include "engines/face_shape/reshape.h"
#include "face_model/standard_face.h"

namespace kelo {

inline constexpr ShapeFrame kPhoto = {.width = 4000, .height = 3000};
inline constexpr ShapeFrame kGridPhoto = {.width = 4000, .height = 3000, .straightBackground = true};
inline constexpr ShapeFrame kVideo = {.width = 4000, .height = 3000, .isVideo = true};

// From the front. The place is that of the left top of its canvas, 1200 x 1680 pixels.
inline Face standardFace(Pixel place = {1400, 700}) {
  Face face;
  face.setPoints(kMakeupFace.outline);
  for (Pixel& point : face.points) point = {point.x + place.x, point.y + place.y};
  face.confidences.add(1);
  return face;
}

// The same, as wide as given from its left temple to the right one.
inline Face faceAt(Pixel temple, int width) {
  Face face = standardFace({0, 0});
  const auto [left, top] = face.points[0];
  const int ownWidth = face.points[kContour.end - 1].x - left;
  for (auto& [x, y] : face.points) {
    x = temple.x + (x - left) * width / ownWidth;
    y = temple.y + (y - top) * width / ownWidth;
  }
  return face;
}

// A head that is turned to the picture's left or right: an ellipsoid with a nose.
inline Face turnedFace(float degrees) {
  Face face = standardFace();
  const PointF middle = {2000, 700};
  const double angle = degrees * 0.01745;
  for (int i = 0; i < kFacePoints; ++i) {
    const double x = face.points[i].x - middle.x, bulge = 1 - std::min(std::abs(x) / 345, 1.0);
    const double depth = i < kContour.end                    ? 150 * std::sqrt(bulge) - 60
                         : i == kNoseTip                     ? 320
                         : i >= kNose.first && i < kNose.end ? 260
                                                             : 200 * std::sqrt(bulge * (2 - bulge));
    face.points[i].x = static_cast<int>(std::lround(middle.x + x * std::cos(angle) + depth * std::sin(angle)));
  }
  return face;
}

inline void movePart(Face& face, PointRange part, Pixel way) {
  for (int i = part.first; i < part.end; ++i) face.points[i] = {face.points[i].x + way.x, face.points[i].y + way.y};
}

// With a hairline and a skull over it, as high above the eyes as given.
inline ShapedFace faceWithSkull(float height, Pixel place = {1400, 700}) {
  ShapedFace shaped = {standardFace(place), {.higherCalva = 100}};
  const PointF eyes = placeOf({place.x + 600, place.y + 607});
  const auto addArc = [&](int count, float radius, float top) {
    for (int i = 0; i < count; ++i) {
      const double angle = 3.14159 * i / (count - 1);
      shaped.face.points.add(pixelOf(
          eyes - PointF{radius * static_cast<float>(std::cos(angle)), top * static_cast<float>(std::sin(angle))}));
    }
  };
  addArc(11, 340, 0.7f * height);
  addArc(13, 400, height);
  return shaped;
}

inline Deformation reshaped(const Face& face, float ShapeLevels::*level, float value, const ShapeFrame& frame) {
  ShapedFace shaped = {face, {}};
  shaped.levels.*level = value;
  return reshape({&shaped, 1}, frame)[0];
}

inline PointF moveOf(const Deformation& deformation, int point) {
  return deformation.to[point] - deformation.from[point];
}

// Triangles that lie upside down afterwards, and didn't before.
inline int foldedOver(const Deformation& deformation) {
  const auto area = [](const std::vector<PointF>& points, const uint32_t* corners) {
    return doubleArea(points[corners[0]], points[corners[1]], points[corners[2]]);
  };
  int count = 0;
  for (size_t i = 0; i < deformation.triangles.size(); i += 3) {
    const uint32_t* corners = &deformation.triangles[i];
    count += area(deformation.from, corners) > 0 && area(deformation.to, corners) < -1;
  }
  return count;
}

}  // namespace kelo
