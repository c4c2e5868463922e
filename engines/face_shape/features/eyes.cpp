#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

// The range starts at the left corner, after which six points lead to the right one, over the upper lid.
struct Eye {
  int side;  // 0 left, 1 right
  PointRange range;
  int brow;           // its lower edge above the eye
  PointRange bridge;  // of the nose, on this side
  float inward;       // 1 where the nose lies to the right

  int outerCorner = kOuterEyeCorners[side], innerCorner = kInnerEyeCorners[side];
  int top = kUpperLids[side], bottom = kLowerLids[side], nose = kNoseRootSides[side];

  float width(const UprightFace& face) const { return std::abs(face[outerCorner].x - face[innerCorner].x) + 1e-3f; }
  float height(const UprightFace& face) const { return std::abs(face[top].y - face[bottom].y) + 1e-3f; }
};
constexpr Eye kLeft = {0, kLeftEye, kBrowUndersides[0], {kNoseRootSides[0], kNoseWings[0]}, 1};
constexpr Eye kRight = {1, kRightEye, kBrowUndersides[1], {kLowerNose[1], kNose.end}, -1};

// A round eye is large already.
float shareByShape(const UprightFace& face, const Eye& eye) {
  const float shape =
      length(face[eye.outerCorner] - face[eye.innerCorner]) / (length(face[eye.top] - face[eye.bottom]) + 1e-3f);
  return std::clamp(rising(shape, 2, 1.3), 0.35f, 0.75f) * rising(shape, 2.8, 1);
}

// How far the edge of an eye may go, in x and y, in shares of its distance from the middle.
PointF reachOf(const UprightFace& face, const Eye& eye) {
  const PointF middle = face.middle(eye.range);
  const float width = eye.width(face), height = eye.height(face);
  // It grows into neither nose nor brow.
  const float toNose = eye.inward * (face[eye.nose].x - face[eye.innerCorner].x);
  const float toBrow = face[eye.top].y - face[eye.brow].y;
  const float sideways = 0.4f * rising(toNose / (std::abs(face[eye.innerCorner].x - middle.x) + 1e-3f), 0.5, 20);
  const float upward = rising(toBrow / (std::abs(middle.y - face[eye.top].y) + 1e-3f), 0.6, 5);

  const Eye& other = eye.inward > 0 ? kRight : kLeft;
  const float otherHeight = other.height(face);
  // The eye that is open wider grows less.
  const float evenness = std::clamp(otherHeight / height, 0.5f, 1.0f);
  float most = 1.8f * evenness * evenness, narrower = 1;
  if (!face.frame.isVideo) {
    const float largest = std::max({width, height, other.width(face), otherHeight});
    most *= 0.2f + 0.8f * rising(largest, 25, 0.12);  // there is little to see in a few pixels
    most *= 1.1f - rising(width / height, 6, 2);      // nor in an eye that is nearly shut
    if (face.frame.straightBackground) {
      // Small faces have few of the grid's nodes, which lose a part of the growth.
      most *= 1 + 2 * std::clamp((0.1f - face.shareOfFrame) * 12.5f, 0.0f, 1.0f);
      narrower = 0.5f;
    }
  }
  return {most * sideways * narrower, most * upward};
}

void enlarge(const UprightFace& face, const Eye& eye, float strength, float level, ShapePoints& moved) {
  const PointF reach = reachOf(face, eye), middle = face.middle(eye.range);
  const auto mixed = [&](float ofOther) {
    return PointF{reach.x + (reach.y - reach.x) * ofOther, reach.y + (reach.x - reach.y) * ofOther};
  };
  const auto stretch = [&](int first, int last, PointF share) {
    pull(face, {eye.range.first + first, eye.range.first + last + 1}, middle, share * -strength, moved);
  };
  // Low levels open the eye, and higher ones make it larger as a whole.
  const float whole = face.frame.isVideo ? 1 : along({{30, 0}, {47, 1}}, level);
  const auto between = [&](PointF low, PointF high) { return low + (high - low) * whole; };
  const PointF low = mixed(0.2f), high = mixed(1 / 3.0f);
  const PointF upper = face.frame.isVideo ? PointF{high.x, 1.3f * high.y} : high * 0.7f;
  const PointF lower = face.frame.isVideo ? PointF{high.x, 1.3f * high.y} : high * 1.3f;
  const PointF corners = between(reach * 0.4f, high * 0.6f);
  stretch(0, 0, corners);
  stretch(1, 5, between({0.4f * low.x, 0.7f * low.y}, upper));
  stretch(6, 6, corners);
  stretch(7, 11, between({0.8f * low.x, 1.3f * low.y}, lower));
}

}  // namespace

void enlargeEyes(const UprightFace& face, float strength, ShapePoints& moved) {
  // Each eye takes a part of the other's share.
  const float byLeft = shareByShape(face, kLeft), byRight = shareByShape(face, kRight);
  const float left = (2 * byLeft + byRight) / 3, right = (left + 2 * byRight) / 3;
  enlarge(face, kLeft, strength * left, strength * kFullLevel, moved);
  enlarge(face, kRight, strength * right, strength * kFullLevel, moved);
}

void spreadEyes(const UprightFace& face, float strength, ShapePoints& moved) {
  const float share = (strength > 0 ? 0.4f : 0.36f) * strength * face.inVideo(1.3f);
  // None where a head is turned so far that its nose hides the corner.
  const auto gap = [&](const Eye& eye) {
    const int bridge = eye.bridge.first;
    const float nose = (face[bridge].x + face[bridge + 1].x + face[bridge + 2].x) / 3;
    return std::max(eye.inward * (nose - face[eye.innerCorner].x), 0.0f);
  };
  shift(face, kLeftEye, {-share * gap(kLeft), 0}, moved);
  shift(face, kRightEye, {share * gap(kRight), 0}, moved);
}

}  // namespace kelo
