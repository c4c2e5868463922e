/*
 * Derives from a face's landmarks how it is seen: how far it is turned, how large it is, and how
 * open its eyes and mouth are. The constructor computes these once; distanceToBorder works later
 * from the landmarks and the frame's size that it kept.
 */
#include "engines/face_makeup/levels/face_view.h"

#include <algorithm>

#include "face_model/face_outline.h"
#include "face_model/upright.h"

namespace kelo {

FaceView::FaceView(OutlinePoints landmarks, int frameWidth, int frameHeight)
    : landmarks_(landmarks), width_(frameWidth), height_(frameHeight) {
  constexpr float kLeast = 1e-3f;
  const auto cheek = [&](int side) {
    return length(placeOf(landmarks[kUpperNose[side]]) - placeOf(landmarks[kCheekEdges[side]]));
  };
  const float left = cheek(0), right = cheek(1);
  // Cheeks 60 and 100 wide give 0.6, equal ones give 1.
  frontal = std::min(left, right) / std::max({left, right, kLeast});

  VRECT face = boxOf(landmarks.first(kContour.end));
  face = {std::max(face.left, 0), std::max(face.top, 0), std::min(face.right, width_), std::min(face.bottom, height_)};
  // A box of 200 by 160 in a frame of 1000 by 800 gives 0.2 * 0.2 = 0.04. What lies outside the
  // frame doesn't count.
  size = static_cast<float>(std::max(widthOf(face), 0)) / static_cast<float>(width_) *
         static_cast<float>(std::max(heightOf(face), 0)) / static_cast<float>(height_);

  const Upright upright = Upright::fromCorner(landmarks);
  const auto x = [&](int point) { return upright(placeOf(landmarks[point])).x; };
  const auto y = [&](int point) { return upright(placeOf(landmarks[point])).y; };
  const auto openingOf = [&](PointRange eye) {
    const int corner = eye.first, other = eye.first + 6, upperLid = eye.first + 3, lowerLid = eye.first + 9;
    float middle = 0;
    for (int i = eye.first; i < eye.end; ++i) middle += x(i) / static_cast<float>(eye.end - eye.first);
    const float half = std::max(std::abs(x(corner) - middle), std::abs(x(other) - middle));
    return std::abs(y(lowerLid) - y(upperLid)) / std::max(2 * half, kLeast);
  };
  eyeOpenings = {openingOf(kLeftEye), openingOf(kRightEye)};
  // The last two lie next to the corner.
  const auto isLifted = [&](int corner, int upper, int lower) {
    // With the lids at 100 and 130, a corner is lifted if it lies above 102, as y grows downwards.
    return y(corner) < y(upper) + (y(lower) - y(upper)) / 15;
  };
  isCornerLifted = {isLifted(kOuterEyeCorners[0], 40, 50), isLifted(kOuterEyeCorners[1], 56, 58)};

  const float gap = y(kGapBottom) - y(kGapTop), lips = (y(kGapTop) - y(kLipTop) + y(kLipBottom) - y(kGapBottom)) / 2;
  const float leftEnd = x(kMouthCorners[0]), rightEnd = x(kMouthCorners[1]), middle = x(kLipTop);
  mouthGap = std::abs(gap) / std::max({std::abs(middle - leftEnd), std::abs(rightEnd - middle), kLeast});
  // Lips 12 and 18 thick in a mouth 90 wide give the smaller of 15 and 20, so a gap of 6 becomes
  // 0.4. Unlike mouthGap it keeps its sign, and is negative where the lips' inner edges cross.
  lipGap = gap / (std::min(lips, (rightEnd - leftEnd) / 4.5f) + 1e-6f);
  isPlausible = framesItsFeatures(landmarks);
}

float FaceView::distanceToBorder(PointRange part) const {
  const VRECT box = boxOf(partOf(landmarks_, part));
  const auto across = static_cast<float>(std::min(box.left, width_ - box.right));
  const auto down = static_cast<float>(std::min(box.top, height_ - box.bottom));
  // The nearest border counts, in 32nds of the frame; a part that touches or crosses it gives 0.
  return std::max(32 * std::min(across / static_cast<float>(width_), down / static_cast<float>(height_)), 0.0f);
}

}  // namespace kelo
