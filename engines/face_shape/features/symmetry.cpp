// Features that make both halves of a face alike.
#include <cmath>

#include "engines/face_shape/features/feature.h"

namespace kelo {
namespace {

// What keeps the middle of contour, forehead and lips where it is. Noses and eyes move in ways of their own.
constexpr PointRange kLeftHalf[] = {
    {kContour.first, kChin},    {kForehead.first, kForeheadTop}, kLeftBrow,
    {kOuterLip.first, kLipTop}, {kLipBottom + 1, kGapTop},       {kGapBottom + 1, kInnerLip.end}};
constexpr PointRange kRightHalf[] = {{kChin + 1, kContour.end},
                                     {kForeheadTop + 1, kForehead.end},
                                     kRightBrow,
                                     {kLipTop + 1, kLipBottom + 1},
                                     {kGapTop + 1, kGapBottom}};

// Halves of a face that is turned aside or nods look different although they are alike.
float evenness(const UprightFace& face) {
  const float brows =
      (face.middle(kInnerBrows[0] - 1, kInnerBrows[0]).y + face.middle(kInnerBrows[1], kInnerBrows[1] + 1).y) / 2;
  const float nose = face.middle(kNostrils).y;
  const float above = std::max(nose - brows, 1e-3f);
  const float below = std::max(face.middle({kChin - 1, kChin + 2}).y - nose, 1e-3f);
  return (1 - rising(face.turn.aside(), 1.55, 6)) * (1 - rising(std::max(above / below, below / above), 1.6, 6));
}

}  // namespace

void evenOutHalves(const UprightFace& face, float strength, ShapePoints& moved) {
  const float chin = face[kChin].x, middle = face.chin().x;
  const float left = middle - face.middle({2, 6}).x, right = face.middle({13, 17}).x - middle;
  if (left <= 0 || right <= 0) return;
  // By which share of its width a half changes: both may go on differing a little, and none changes much.
  const float uneven = (left - right) / (left + right);
  const float most = along({{0, 0}, {0.005f, 0.009f}, {0.0185f, 0.009f}, {0.0665f, 0.057f}}, std::abs(uneven));
  const float share = std::copysign(most * evenness(face) * strength, uneven);

  // The wider half comes closer to the chin, and the other one goes away from it. Eyes keep their size.
  const auto narrow = [&](PointRange range, float by) {
    for (int i = range.first; i < range.end; ++i) moved[i].x = face[i].x + by * (chin - face[i].x);
  };
  for (const PointRange& range : kLeftHalf) narrow(range, share);
  for (const PointRange& range : kRightHalf) narrow(range, -share);
  narrow({kNose.first, kNoseBase[1]}, share * 4 / 3);
  narrow({kNoseBase[1], kNose.end}, -share * 4 / 3);
  for (const auto& [eye, by] : {std::pair(kLeftEye, share), {kRightEye, -share}})
    shift(face, eye, {by * (chin - face.middle(eye).x), 0}, moved);
}

void evenOutFeatures(const UprightFace& face, float strength, ShapePoints& moved) {
  const float axis = face.middle(kInsideRings).x;
  // A larger difference is a mistake in the outline.
  const float most = 0.1f * face.width();
  // How far two places are from being each other's mirror image.
  const auto difference = [&](PointF left, PointF right) {
    return PointF{std::clamp(left.x + right.x - 2 * axis, -most, most), std::clamp(left.y - right.y, -most, most)};
  };
  // Contour and forehead lose half of it, features all.
  for (const PointRange& line : {kContour, kForehead}) {
    for (int i = line.first, j = line.end - 1; i < j; ++i, --j) {
      const auto [x, y] = difference(face[i], face[j]) * (strength / 4);
      moved[i] = face[i] - PointF{x, y};
      moved[j] = face[j] - PointF{x, -y};
    }
  }
  for (const auto& [left, right] : {std::pair(kLeftBrow, kRightBrow), {kLeftEye, kRightEye}}) {
    const auto [x, y] = difference(face.middle(left), face.middle(right)) * (strength / 2);
    shift(face, left, {-x, -y}, moved);
    shift(face, right, {-x, y}, moved);
  }
  for (const PointRange& part : {kNose, PointRange{kOuterLip.first, kInnerLip.end}}) {
    const PointF middle = face.middle(part);
    shift(face, part, {difference(middle, middle).x * (-strength / 2), 0}, moved);
  }
}

}  // namespace kelo
