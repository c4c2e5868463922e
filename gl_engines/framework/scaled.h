// What was found in a picture of another size than the one that is drawn on.
#pragma once

#include <algorithm>

#include "face_model/face_mesh.h"
#include "imagelib/base/face.h"

namespace kelo {

// From the size of one picture to that of another.
struct SizeChange {
  float x = 1, y = 1;

  SizeChange(PointF from, PointF to) : x(to.x / from.x), y(to.y / from.y) {}
};

inline Face scaled(Face face, SizeChange change) {
  const auto scaled = [](int32_t coordinate, float factor) {
    constexpr float kFarthest = 1 << 20;  // beyond every picture
    return static_cast<int32_t>(std::clamp(static_cast<float>(coordinate) * factor, -kFarthest, kFarthest));
  };
  face.move([&](Pixel place) -> Pixel { return {scaled(place.x, change.x), scaled(place.y, change.y)}; });
  return face;
}

inline void scale(FaceMesh& head, SizeChange change) {
  for (size_t i = 0; i < head.imageTransform.size(); ++i) head.imageTransform[i] *= i < 3 ? change.x : change.y;
}

}  // namespace kelo
