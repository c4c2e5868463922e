#include "engines/face_makeup/levels/face_view.h"

#include <algorithm>

#include "engines/face_makeup/frame.h"
#include "face_model/face_outline.h"

namespace kelo {

FaceView::FaceView(OutlinePoints landmarks, int frameWidth, int frameHeight)
    : landmarks_(landmarks), width_(frameWidth), height_(frameHeight) {
  constexpr float kLeast = 1e-3f;
  const auto way = [&](int from, int to) { return placeOf(landmarks[to]) - placeOf(landmarks[from]); };
  const auto distance = [&](int a, int b) { return length(way(a, b)); };

  const float left = distance(3, 64), right = distance(15, 73);
  frontal = std::min(left, right) / std::max({left, right, kLeast});

  VRECT face = boxOf(landmarks.first(kContour.end));
  face = {std::max(face.left, 0), std::max(face.top, 0), std::min(face.right, width_), std::min(face.bottom, height_)};
  size = static_cast<float>(std::max(widthOf(face), 0)) / static_cast<float>(width_) *
         static_cast<float>(std::max(heightOf(face), 0)) / static_cast<float>(height_);

  eyeOpenings = {distance(42, 48) / std::max(distance(39, 45), kLeast),
                 distance(54, 60) / std::max(distance(51, 57), kLeast)};
  freeIrises = {distance(42, 48) / std::max(distance(kLeftIris.first, kLeftIris.first + 2), kLeast),
                distance(54, 60) / std::max(distance(kRightIris.first, kRightIris.first + 2), kLeast)};
  // Seen along the way from the upper lid to the lower one, next to the corner.
  const auto isLifted = [&](int corner, int upper, int lower) {
    const PointF down = way(upper, lower), toCorner = way(upper, corner);
    return down.x * toCorner.x + down.y * toCorner.y < (down.x * down.x + down.y * down.y) / 15;
  };
  isCornerLifted = {isLifted(39, 40, 50), isLifted(57, 56, 58)};

  mouthGap = distance(89, 93) / std::max(distance(75, 81), kLeast);
  isPlausible = framesItsFeatures(landmarks);
}

float FaceView::distanceToBorder(PointRange part) const {
  const VRECT box = boxOf(partOf(landmarks_, part));
  const auto across = static_cast<float>(std::min(box.left, width_ - box.right));
  const auto down = static_cast<float>(std::min(box.top, height_ - box.bottom));
  return std::max(32 * std::min(across / static_cast<float>(width_), down / static_cast<float>(height_)), 0.0f);
}

}  // namespace kelo
